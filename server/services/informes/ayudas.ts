// What each report counts and what it is for, as its sheet explains it.

export const AYUDAS = {
  cierre:
    'Es el "Z" del periodo: cuánto se ha vendido (solo pedidos cobrados), cómo se ha cobrado (efectivo / ' +
    'tarjeta), la base imponible y el IVA, las salidas de caja y lo anulado o regalado. Abajo, los ' +
    'cierres de caja que se hicieron en esas fechas con su fondo, lo esperado, lo contado y el descuadre.' +
    ' Úsalo para cuadrar el día, la semana o el mes con la gestoría.',
  'cierre-turnos':
    'Cada vez que un repartidor cierra su turno (pestaña Repartidores) queda una liquidación con los ' +
    'repartos cobrados y el efectivo que debía entregar. Este informe las reúne por repartidor y fecha, ' +
    'para comprobar que lo liquidado coincide con lo que se esperaba.',
  'tramos-horarios':
    'Reparte las ventas cobradas según la hora a la que se hizo el pedido. Sirve para ver cuándo está el ' +
    'pico de trabajo (y cuándo está muerto) y ajustar personal, preparación y horarios. Incluye las horas' +
    ' sin ventas entre la primera y la última para ver los huecos.',
  anulados:
    'Arriba, las FACTURAS anuladas desde la pantalla Facturas (la misma lista: número, tipo, importe que ' +
    'valía, motivo y si hubo devolución). Debajo, los pedidos eliminados o cancelados: cada pedido que se' +
    ' elimina deja aquí una foto: cuándo se anuló, de qué era, su importe, si ya estaba cobrado (y con ' +
    'qué), y la factura que tuviera. Los anulados que YA estaban cobrados son los que más conviene ' +
    'revisar: son dinero que se cobró y no figura en ventas. Solo registra lo anulado desde que existe ' +
    'este informe.',
  'anulados-lineas':
    'El detalle de lo que llevaban las facturas anuladas desde Facturas y los pedidos anulados: artículo,' +
    ' opciones elegidas, cantidad y precio. Para ver qué se estaba vendiendo cuando se anuló y detectar ' +
    'anulaciones repetidas sobre un mismo producto.',
  invitaciones:
    'Una invitación es una línea que se regala al cliente (precio 0). Se marca desde la comanda ' +
    '("Invitar"). Aquí queda cada una con su fecha, su pedido y lo que habría costado, para controlar ' +
    'cuánto se regala y que sea intencionado.',
  'consumo-personal':
    'El consumo del personal (la comida de los empleados, un café...) se marca desde la comanda ("C. ' +
    'personal"). A coste 0 no es venta y aquí queda valorado a precio de carta; con el 40 % de descuento,' +
    ' lo cobrado está en las ventas y aquí sale solo lo descontado.',
  cajas:
    'Cada terminal con caja propia tiene su caja. Aquí ves, por caja, el efectivo cobrado, lo que entró y' +
    ' salió y las aperturas del cajón, y por equipo (Barra 1, el principal, el master o los pagos online)' +
    ' de dónde viene cada cobro.',
  'caja-movimientos':
    'Las salidas son el dinero que sale de la caja sin ser una venta (pago a repartidores, compras de ' +
    'última hora...). Las entradas son el fondo inicial y lo cobrado en efectivo de cada cierre. Con ' +
    'ellas se explica el efectivo que debe haber en caja.',
  mermas:
    'Registra lo que se tira o se rompe: así se sabe cuánto dinero se pierde y por qué. Si el producto ' +
    'tiene el stock gestionado, se descuenta del stock al registrarla. El valor se calcula con el coste ' +
    'del producto (o el que indiques).',
  'ventas-articulos':
    'Cada artículo con las unidades vendidas, lo que ha facturado y su peso en el total. Si el producto ' +
    'tiene coste cargado en su ficha se calcula el margen; si no, esas columnas quedan vacías (no se ' +
    'inventa el coste). Los pedidos por teléfono se agrupan por el nombre del plato.',
  'ventas-clientes':
    'Agrupa las ventas por cliente (los que tienen ficha: sobre todo domicilio y teléfono) y deja aparte ' +
    'lo vendido sin cliente (mesa y mostrador). Sirve para identificar a los mejores clientes y a los que' +
    ' llevan tiempo sin pedir.',
  'ventas-familias':
    'Las ventas agrupadas por las categorías de tu carta: cuánto aporta cada familia al total. Útil para ' +
    'decidir qué categorías potenciar o revisar.',
  'ventas-personal':
    'En la app no hay camareros con usuario propio, así que este informe se centra en el personal que sí ' +
    'queda registrado: los repartidores (repartos, importe, efectivo/tarjeta y tiempo medio fuera) y el ' +
    'canal por el que entró el pedido (en el local o por teléfono con el agente de voz).',
  facturacion:
    'El libro de facturación del periodo: cada pedido cobrado con su base imponible, IVA y total (precios' +
    ' con IVA incluido), la forma de cobro y el estado de su factura en Quaderno y del registro ' +
    'Veri*Factu. Marca los cobrados SIN factura emitida y los que dieron error, que son los que hay que ' +
    'revisar antes de presentar impuestos.',
  'libro-facturas':
    'El libro de facturas expedidas para la gestoría: una fila por factura (simplificada, completa o ' +
    'rectificativa) con la base y la cuota al 10 %, al 21 % y a otros tipos. Elige el mes o el trimestre ' +
    'en las fechas de arriba. Una rectificativa lleva el importe completo ya corregido: la factura que ' +
    'sustituye sale marcada «Sustituida» y no se suma dos veces (si la corrección cae en otro periodo, ' +
    'ahí solo suma la diferencia). Las anuladas salen con importe 0 y su importe anulado aparte. Puedes ' +
    'exportarlo a CSV o a PDF.',
  'resumen-iva':
    'Para preparar el modelo 303: por cada trimestre natural del rango, las bases imponibles y el IVA ' +
    'repercutido al 4 %, 10 % y 21 % (y otros), el total repercutido y cuántas facturas, rectificativas y' +
    ' anuladas hay. Debajo, el mismo cuadro mes a mes. No cuenta dos veces las facturas sustituidas por ' +
    'una rectificativa. Solo recoge el IVA repercutido de las facturas emitidas desde Tavol (no el ' +
    'soportado de las compras).',
  'cierre-diario-facturas':
    'Cada día del periodo con lo facturado (solo facturas en vigor), cómo se cobró (efectivo, tarjeta/QR,' +
    ' datáfono o mixto), cuántas facturas se emitieron, cuántas son rectificativas, cuántas quedaron ' +
    'sustituidas (modificadas) y cuántas se anularon con su importe, y los pedidos cobrados que siguen ' +
    'sin factura. «Caja cerrada» = sí si ya se hizo un cierre de caja después de la última factura del ' +
    'día: desde ese momento esas facturas ya no se editan directamente (se rectifican).',
  cobros:
    'Cuánto se ha cobrado en efectivo y con tarjeta, día a día, y todos los intentos de pago online ' +
    '(Redsys) con su resultado: los denegados o con error y los que se quedaron a medias. Sirve para ' +
    'conciliar con los extractos del banco.',
  'analisis-ventas':
    'Compara el periodo elegido con el inmediatamente anterior de la misma duración (ventas, pedidos, ' +
    'ticket medio), muestra qué días de la semana se vende más y los 10 artículos que más y menos venden.',
  'estadistica-facturacion':
    'La facturación periodo a periodo (por día hasta 3 meses; por mes si el rango es mayor) con base, ' +
    'IVA, ticket medio y total acumulado, más el reparto por forma de pago y tipo de pedido y el desglose' +
    ' de IVA.',
  'ventas-mesas':
    'La app no tiene salones separados: el "salón" es dónde se sirve el pedido (mesa en el local, ' +
    'domicilio o recogida). Muestra la facturación de cada ámbito y, dentro de las mesas, cuánto factura ' +
    'cada número de mesa.',
  'mesas-anuladas':
    'Igual que "Facturas anuladas" pero solo de pedidos de mesa: qué mesas se anularon, cuándo y por ' +
    'cuánto.',
};
