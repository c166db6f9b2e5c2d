// The customer display. It is ES5 for old tablets, and every text goes in by textContent.
(function () {
  var API = '/api/pantalla-cliente/publico/';
  var CLAVE_TOKEN = 'pantalla_cliente_token';
  var TINTA = '#1f2a37';

  // Only the program's own window has a bridge.
  var puente = window.posConfig;
  // At this point `token` is still undefined, which does no harm: `getItem` ignores the second
  // argument that `conAlmacen` passes.
  var token = conAlmacen('getItem');
  var fallos = 0;
  // Both are null while the screen is off or unpaired.
  var ajustes = null;
  var estado = null;
  // When the current wait began; the carousel counts its turns from here.
  var promoDesde = 0;

  // ---- Asking

  function preguntar(version) {
    // Sends the version on show and, after a good answer, asks again with no pause, so the server
    // sets the pace by how long it holds each question. An empty version asks for the state
    // whatever it is.
    pedir(
      'GET',
      'estado' + (version ? '?v=' + encodeURIComponent(version) : ''),
      null,
      function (status, cuerpo) {
        if (status === 401) return sinEmparejar();
        if (status !== 200 || !cuerpo.version) return fallar();
        fallos = 0;
        // The next question leaves before the drawing, so an error while drawing cannot stop the
        // asking.
        preguntar(cuerpo.version);
        // The same version is not drawn again. After a failure the question carries an empty
        // version, so the first good answer is always drawn and replaces the waiting view.
        if (cuerpo.version !== version) mostrar(cuerpo.activa ? cuerpo.ajustes : null, cuerpo.estado);
      }
    );
  }

  function fallar() {
    fallos += 1;
    // One lost question leaves the sale on the screen; the second in a row changes it for the
    // waiting view. From the third on the counter is past 2, so nothing is redrawn until an answer
    // comes.
    if (fallos === 2) mostrar(ajustes, { fase: 'espera' });
    setTimeout(function () {
      preguntar('');
    }, 2000);
  }

  function sinEmparejar() {
    token = null;
    conAlmacen('removeItem');
    mostrar(null, null);
    // The program's own window keeps trying every two seconds. Any other browser stops asking and
    // shows the form, and `emparejar` starts the asking again.
    if (puente) fallar();
    else ver('emparejar');
  }

  function emparejar(evento) {
    evento.preventDefault();
    el('enviar').disabled = true;
    pedir('POST', 'emparejar', JSON.stringify({ codigo: el('codigo').value }), function (status, cuerpo) {
      el('enviar').disabled = false;
      // With no connection the body is an empty object, so the fixed text is shown; a refusal
      // shows the server's own error.
      el('rechazo').textContent =
        status === 201 ? '' : cuerpo.error || 'No hay conexión con el PC principal.';
      if (status !== 201) return;
      el('codigo').value = '';
      el('codigo').blur();
      token = cuerpo.token;
      conAlmacen('setItem');
      preguntar('');
    });
  }

  // `alAcabar` runs once for each request, however it ends: `onloadend` also follows a network
  // error or a timeout, both with status 0. An answer that is not JSON reaches it as an empty
  // object.
  function pedir(metodo, ruta, cuerpo, alAcabar) {
    var xhr = new XMLHttpRequest();
    xhr.open(metodo, API + ruta);
    xhr.timeout = 35000;
    if (cuerpo) xhr.setRequestHeader('Content-Type', 'application/json');
    // The bridge's token goes before a paired one, and only one of the two headers is sent.
    if (puente && puente.terminalToken) xhr.setRequestHeader('X-Terminal-Token', puente.terminalToken);
    else if (token) xhr.setRequestHeader('X-Pantalla-Token', token);
    xhr.onloadend = function () {
      var respuesta;
      try {
        respuesta = JSON.parse(xhr.responseText);
      } catch (_error) {
        // No answer, or not one of ours.
      }
      alAcabar(xhr.status, respuesta || {});
    };
    xhr.send(cuerpo);
  }

  // Private browsing refuses the storage: the token then lasts as long as the page.
  function conAlmacen(operacion) {
    // The same two arguments serve the three operations, as `getItem` and `removeItem` ignore the
    // second.
    try {
      return localStorage[operacion](CLAVE_TOKEN, token);
    } catch (_error) {
      return null;
    }
  }

  // ---- Drawing

  function mostrar(nuevosAjustes, nuevoEstado) {
    // `estado` is still the previous one here. A new version that arrives during the wait leaves
    // the carousel where it was; any other change restarts it.
    if (!estado || estado.fase !== 'espera') promoDesde = Date.now();
    ajustes = nuevosAjustes;
    // Without settings the state becomes null as well, so the painters can count on `ajustes`
    // whenever there is a state.
    estado = ajustes && nuevoEstado;
    if (estado) pintar();
    else ver(null);
  }

  function pintar() {
    // Resizing and the logo's events also call this, perhaps with the screen off.
    if (!estado) return;
    if (estado.fase === 'espera') pintarEspera();
    else if (estado.fase === 'gracias') pintarGracias(estado.gracias);
    else pintarVenta(estado.venta, estado.cobro);
  }

  // Shows one view and hides the others; null hides all four.
  function ver(id) {
    ['emparejar', 'espera', 'venta', 'gracias'].forEach(function (otra) {
      el(otra).hidden = otra !== id;
    });
    return el(id);
  }

  function pintarEspera() {
    var espera = ajustes.espera;
    var conPromos = ajustes.promos.length > 0;
    var oscuro = vestir(ver('espera'), true);
    function texto(id, vmin, automatico) {
      // The size is relative to `textos`, which `encajar` sets in vmin. With both scales at 100,
      // the name is 8.5em of 1vmin, or 8.5vmin; with promotions the box starts at half that.
      el(id).style.fontSize = (vmin * espera.escalas[id]) / 100 + 'em';
      el(id).style.color = (espera.colores && espera.colores[id]) || automatico;
    }
    texto('nombre', 8.5, oscuro ? '#ffffff' : TINTA);
    texto('bienvenida', 5, oscuro ? 'rgba(255,255,255,0.82)' : '#5b6672');
    texto('hora', 12, ajustes.fondo.acento);
    // Setting `src` fires `load`, which paints again, so setting it every time would never end.
    // The attribute is compared because the `src` property gives the resolved address.
    if (ajustes.logo && el('logo').getAttribute('src') !== ajustes.logo) el('logo').src = ajustes.logo;
    // Until the logo has loaded, and if it never does, the name stands in its place.
    var conLogo = Boolean(ajustes.logo) && el('logo').naturalWidth > 0;
    el('logo').hidden = !conLogo;
    el('nombre').hidden = conLogo;
    el('nombre').textContent = ajustes.nombre_local;
    el('nombre').style.fontWeight = espera.negrita_nombre ? '700' : '400';
    el('bienvenida').textContent = ajustes.bienvenida;
    el('hora').hidden = !ajustes.mostrar_hora;
    el('promo').hidden = !conPromos;
    el('textos').className = conPromos ? 'franja' : '';
    pasarElTiempo();
    encajar(el('textos'), escala() * (conPromos ? 0.5 : 1), window.innerHeight * (conPromos ? 0.25 : 1));
  }

  function pasarElTiempo() {
    if (!estado || estado.fase !== 'espera') return;
    el('hora').textContent = new Date().toTimeString().slice(0, 5);
    var promos = ajustes.promos;
    if (!promos.length) return;
    // Twenty-five seconds into the wait, at 10 seconds each, the turn is 2: with two promotions
    // that is the first again. `Math.abs` keeps the index valid if the clock is set back.
    var turno = Math.floor(Math.abs(Date.now() - promoDesde) / (ajustes.segundos_carrusel * 1000));
    // The next one is a layer of no size: it is already loaded when its turn comes.
    el('promo').style.backgroundImage = [turno, turno + 1]
      .map(function (n) {
        return imagen(promos[n % promos.length].url);
      })
      .join(',');
    el('promo').style.backgroundSize = 'contain, 0 0';
  }

  function pintarVenta(venta, cobro) {
    var numero = venta && venta.numero && 'Pedido nº ' + venta.numero;
    el('cabecera').style.color = vestir(ver('venta'), ajustes.espera.fuente_todo) ? '#ffffff' : TINTA;
    el('cabecera').textContent = [ajustes.nombre_local, numero].filter(Boolean).join(' · ');
    encajar(el('cabecera'), 4 * escala('cabecera'), window.innerHeight * 0.25);

    el('lineas').textContent = '';
    el('lineas').hidden = !venta;
    pintarImportes(venta, cobro);
    var deLado = window.innerWidth > window.innerHeight;
    // On a wide screen the amounts may use the full height; on a tall one 60 %, which leaves room
    // for the lines. They are fitted before `pintarLineas` measures its card.
    encajar(el('importes'), 4 * escala('total'), el('cuerpo').clientHeight * (deLado ? 1 : 0.6));
    if (venta) pintarLineas(venta.lineas);
  }

  function pintarImportes(venta, cobro) {
    var tarjeta = el('importes');
    // There may be a charge without a sale, but one of the two has to be present.
    var total = venta ? venta.total : cobro.total;
    // Zero handed over is still cash; null means that the charge is not in cash.
    var enEfectivo = cobro && cobro.entregado !== null;
    // A sale of 3000 cents with a charge of 1000 shows TOTAL 30,00 € plainly and highlights A
    // pagar 10,00 €.
    var parcial = cobro && cobro.total !== total;
    function fila(rotulo, centimos, decide) {
      var caja = poner(tarjeta, decide ? 'fila decide' : 'fila');
      poner(caja, 'rotulo', rotulo);
      poner(caja, 'cifra', euros(centimos));
    }
    tarjeta.textContent = '';
    (venta ? venta.descuentos : []).forEach(function (descuento) {
      fila(descuento.concepto, -descuento.importe);
    });
    if (venta && ajustes.mostrar_desglose) {
      fila('Subtotal', venta.subtotal);
      fila('IVA', venta.iva);
    }
    fila('TOTAL', total, !parcial);
    if (parcial) fila('A pagar', cobro.total, true);
    if (enEfectivo) {
      fila('Entregado', cobro.entregado);
      // A shortfall wins over the change: with `falta` at 200 the row reads Faltan 2,00 €, and
      // with 0 it shows Cambio.
      fila(cobro.falta ? 'Faltan' : 'Cambio', cobro.falta || cobro.cambio, true);
      tarjeta.lastChild.style.color = cobro.falta ? '#b3261e' : '';
    }
    if (cobro && cobro.qr && ajustes.mostrar_qr_pago) {
      ponerQr(tarjeta, cobro.qr);
      poner(tarjeta, 'pie', 'Escanea para pagar');
    }
  }

  // The last lines that fit; the very last one shrinks rather than go.
  function pintarLineas(lineas) {
    var tarjeta = el('lineas');
    var lista = poner(tarjeta, '');
    var mas = poner(lista, 'mas');
    // The card's height less its inner margin, taken as equal above and below. A card 600 high at
    // 100 whose list starts at 120 leaves 600 - 240 + 200 = 560.
    var sitio = tarjeta.clientHeight - 2 * lista.offsetTop + 2 * tarjeta.offsetTop;
    var ocultas = lineas.length;
    function contar(cuantas) {
      ocultas = cuantas;
      mas.textContent = cuantas ? '+' + cuantas + (cuantas === 1 ? ' producto más' : ' productos más') : '';
    }
    // Goes from the last line backwards and inserts right after `mas`, which keeps the order. Of
    // five lines, the first call leaves 4 hidden and draws `lineas[4]`.
    function sacarOtra() {
      contar(ocultas - 1);
      lista.insertBefore(crearLinea(lineas[ocultas]), mas.nextSibling);
    }
    if (!ocultas) return;
    sacarOtra();
    encajar(lista, 4 * escala('lineas'), sitio);
    // Adds lines until one is too many; that one, the first after `mas`, is then taken out and
    // counted as hidden again.
    while (ocultas && lista.offsetHeight <= sitio) sacarOtra();
    if (lista.offsetHeight > sitio && lista.children.length > 2) {
      lista.removeChild(mas.nextSibling);
      contar(ocultas + 1);
    }
    // An earlier line may be wider than the last one.
    encajar(lista, parseFloat(lista.style.fontSize), sitio);
  }

  function crearLinea(linea) {
    var fila = poner(document.createDocumentFragment(), 'fila linea');
    poner(fila, 'cifra', linea.cantidad + ' ×').style.color = ajustes.fondo.acento;
    var producto = poner(fila, 'producto', linea.nombre);
    // Dividing by the lines' scale cancels the one already in the list's size, so the details
    // follow only their own and the general scale. With details at 100 and lines at 200 it gives
    // 0.375em of a doubled size.
    poner(producto, 'detalles', linea.detalles.join(' · ')).style.fontSize =
      (0.75 * ajustes.escalas.detalles) / ajustes.escalas.lineas + 'em';
    poner(fila, 'cifra', euros(linea.importe));
    return fila;
  }

  function pintarGracias(gracias) {
    var vista = ver('gracias');
    var despedida = el('despedida');
    vista.style.backgroundColor = ajustes.fondo.acento;
    vista.style.color = esOscuro(ajustes.fondo.acento) ? '#ffffff' : TINTA;
    vista.style.fontFamily = ajustes.espera.fuente_todo ? fuente() : '';
    despedida.textContent = '';
    poner(despedida, 'saludo', '¡Gracias!');
    if (gracias.cambio > 0) poner(despedida, 'vuelta', 'Cambio ' + euros(gracias.cambio));
    if (gracias.qr) ponerQr(despedida, gracias.qr);
    encajar(despedida, 4 * escala('total'), window.innerHeight);
  }

  // Gives a view the owner's background and font, and tells whether that background is dark.
  function vestir(vista, conFuente) {
    var fondo = ajustes.fondo;
    // A darkening of 40 gives an opacity of 0.4. The gradient has the same colour at both ends, so
    // it lies as an even veil over the photo.
    var velo = 'rgba(0,0,0,' + fondo.oscurecer / 100 + ')';
    vista.style.backgroundColor = fondo.color;
    vista.style.backgroundImage = fondo.foto
      ? 'linear-gradient(' + velo + ',' + velo + '),' + imagen(fondo.foto)
      : '';
    vista.style.fontFamily = conFuente ? fuente() : '';
    // Any photo counts as dark, whatever its colours.
    return Boolean(fondo.foto) || esOscuro(fondo.color);
  }

  // Nothing scrolls: a box that would not fit at its size gets a smaller one.
  function encajar(caja, vmin, alto) {
    var tamano = vmin;
    // Sets a size, measures, and goes down by 8 %: 4, 3.68, 3.39 and so on. It gives up near a
    // tenth of the first size, so the loop ends even if nothing fits.
    do {
      caja.style.fontSize = tamano + 'vmin';
      tamano *= 0.92;
    } while (tamano > vmin / 10 && (caja.offsetHeight > alto || caja.scrollWidth > caja.clientWidth));
  }

  function escala(clave) {
    // A general scale of 120 and a total of 150 give 1.8; without a key only the general one
    // counts.
    return (ajustes.escalas.general / 100) * (clave ? ajustes.escalas[clave] / 100 : 1);
  }

  function fuente() {
    return ajustes.fuentes.filter(function (una) {
      return una.clave === ajustes.espera.fuente;
    })[0].css;
  }

  function esOscuro(color) {
    // Expects `#rrggbb`. The weighted brightness runs from 0 to 255: `#1f2a37` comes to about 40,
    // under 140, and is dark.
    var rgb = parseInt(color.slice(1), 16);
    return 0.299 * (rgb >> 16) + 0.587 * ((rgb >> 8) & 255) + 0.114 * (rgb & 255) < 140;
  }

  function euros(centimos) {
    return (centimos / 100).toFixed(2).replace('.', ',') + ' €';
  }

  function imagen(url) {
    return 'url("' + url + '")';
  }

  function ponerQr(padre, qr) {
    var img = padre.appendChild(document.createElement('img'));
    img.className = 'qr';
    img.alt = 'Código QR';
    img.src = qr.imagen;
  }

  function poner(padre, clase, texto) {
    var caja = padre.appendChild(document.createElement('div'));
    caja.className = clase;
    caja.textContent = texto || '';
    return caja;
  }

  function el(id) {
    return document.getElementById(id);
  }

  // ---- Start

  if (puente) {
    document.documentElement.className = 'propia';
    window.addEventListener('focus', function () {
      puente.reenfocarVentana();
    });
  }
  el('emparejar').onsubmit = emparejar;
  // Loading or failing decides between the logo and the name, so both paint again.
  el('logo').onload = pintar;
  el('logo').onerror = pintar;
  window.addEventListener('resize', pintar);
  setInterval(pasarElTiempo, 500);
  preguntar('');
})();
