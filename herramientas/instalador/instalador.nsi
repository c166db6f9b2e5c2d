; Installs for this user alone, beside the version that runs, and switches to it with one rename.
; It never touches the data, which live in $LOCALAPPDATA\Tavol.
; Takes VERSION, ARBOL (the version's files), PROGRAMA, ICONO and SALIDA.
Target amd64-unicode
RequestExecutionLevel user
!include FileFunc.nsh
!include LogicLib.nsh
LoadLanguageFile "${NSISDIR}\Contrib\Language files\Spanish.nlf"

Name "Tavol"
Caption "Tavol ${VERSION}"
BrandingText " "
OutFile "${SALIDA}"
Icon "${ICONO}"
UninstallIcon "${ICONO}"
AllowSkipFiles off
AutoCloseWindow true
Page instfiles
UninstPage uninstConfirm
UninstPage instfiles

!define CARPETA "$INSTDIR\versiones\${VERSION}"
!define NUEVO "$INSTDIR\Tavol-nuevo.exe"
!define REGISTRO "Software\Microsoft\Windows\CurrentVersion\Uninstall\Tavol"
!define MENSAJE "#32770"
!define WM_CLOSE 0x10
!define YA_EXISTE 183
!define REEMPLAZAR_Y_VOLCAR 9
!define ESTE_PROCESO -1
!define TOPE_MS 600000

!macro Empezar
  StrCpy $INSTDIR "$LOCALAPPDATA\Programs\Tavol"
  System::Call 'kernel32::CreateMutexW(p 0, i 0, w "tavol-instalador") p .r0 ?e'
  Pop $0
  ${If} $0 = ${YA_EXISTE}
    MessageBox MB_OK|MB_ICONEXCLAMATION "Ya hay una instalación de Tavol en curso." /SD IDOK
    Abort
  ${EndIf}
!macroend

!macro PedirCierre CLASE
  FindWindow $2 "${CLASE}" "Tavol"
  ${If} $2 P<> 0
    System::Call 'user32::PostMessageW(p r2, i ${WM_CLOSE}, p 0, p 0)'
  ${EndIf}
!macroend

; Asks the program to close until TERMINADO sets $0, for a minute: its closing copy may take half of it.
; One that could not start is only a message, and runs until that is closed.
!macro CerrarHasta TERMINADO
  ${For} $1 1 240
    !insertmacro ${TERMINADO}
    ${IfThen} $0 <> 0 ${|} ${Break} ${|}
    !insertmacro PedirCierre "STATIC"
    !insertmacro PedirCierre "${MENSAJE}"
    Sleep 250
  ${Next}
!macroend

; Windows neither replaces a program that runs nor opens it for writing.
!macro Cambiado
  System::Call 'kernel32::MoveFileExW(w "${NUEVO}", w "$INSTDIR\Tavol.exe", i ${REEMPLAZAR_Y_VOLCAR}) i .r0'
!macroend

!macro Cerrado
  StrCpy $0 1
  ${If} ${FileExists} "$INSTDIR\Tavol.exe"
    ClearErrors
    FileOpen $2 "$INSTDIR\Tavol.exe" a
    ${If} ${Errors}
      StrCpy $0 0
    ${Else}
      FileClose $2
    ${EndIf}
  ${EndIf}
!macroend

; Whoever watches over an installer opens the till when it ends: one that hangs ends too, wherever it stands.
Function .onInit
  !insertmacro Empezar
  Call PedidoPorElPrograma
  ${If} $0 <> 0
    System::Call 'kernel32::GetModuleHandleW(w "kernel32.dll") p .r0'
    System::Call 'kernel32::GetProcAddress(p r0, m "TerminateProcess") p .r0'
    System::Call 'kernel32::CreateTimerQueueTimer(*p .r1, p 0, p r0, p ${ESTE_PROCESO}, i ${TOPE_MS}, i 0, i 0)'
  ${EndIf}
FunctionEnd

Section
  StrCpy $0 1
  ${If} ${FileExists} "${CARPETA}\completa"
    Call Comprobar
  ${EndIf}
  ${If} $0 != 0
    RMDir /r "${CARPETA}"
    SetOutPath "${CARPETA}"
    ; What could not be deleted is in use by this same version; the check judges the result.
    SetOverwrite try
    File /r "${ARBOL}/*"
    SetOverwrite on
    Call Comprobar
  ${EndIf}
  ${If} $0 != 0
    Delete "${CARPETA}\completa"
    Abort "La versión ${VERSION} no arranca en este equipo: se queda la que había."
  ${EndIf}

  !insertmacro CerrarHasta Cambiado
  ${If} $0 = 0
    Abort "Tavol sigue abierto: ciérralo y vuelve a instalar."
  ${EndIf}

  ; The program tells of a version that it tried and does not run: whichever that was, it is past now.
  Delete "$INSTDIR\descargas\intento"
  Call Registrar
  Call BorrarOtrasVersiones
SectionEnd

; Sets $0 to 0 when the version's files are whole and start here.
Function Comprobar
  SetOutPath $INSTDIR
  File "/oname=${NUEVO}" "${PROGRAMA}"
  FileOpen $0 "${NUEVO}" a
  System::Call 'kernel32::FlushFileBuffers(p r0)'
  FileClose $0
  StrCpy $0 1
  ExecWait '"${NUEVO}" --comprobar' $0
FunctionEnd

Function Registrar
  SetOverwrite try
  File "/oname=$INSTDIR\Tavol.ico" "${ICONO}"
  WriteUninstaller "$INSTDIR\Desinstalar.exe"
  CreateShortcut "$DESKTOP\Tavol.lnk" "$INSTDIR\Tavol.exe" "" "$INSTDIR\Tavol.ico"
  CreateShortcut "$SMPROGRAMS\Tavol.lnk" "$INSTDIR\Tavol.exe" "" "$INSTDIR\Tavol.ico"
  WriteRegStr HKCU "${REGISTRO}" "DisplayName" "Tavol"
  WriteRegStr HKCU "${REGISTRO}" "DisplayVersion" "${VERSION}"
  WriteRegStr HKCU "${REGISTRO}" "DisplayIcon" "$INSTDIR\Tavol.ico"
  WriteRegStr HKCU "${REGISTRO}" "UninstallString" '"$INSTDIR\Desinstalar.exe"'
  WriteRegDWORD HKCU "${REGISTRO}" "NoModify" 1
  WriteRegDWORD HKCU "${REGISTRO}" "NoRepair" 1
FunctionEnd

; The mark goes first: half a folder must never pass for a whole one.
!macro BorrarVersionesSalvo SALVADA
  FindFirst $0 $1 "$INSTDIR\versiones\*"
  ${DoWhile} $1 != ""
    ${If} $1 != "."
    ${AndIf} $1 != ".."
    ${AndIf} $1 != "${SALVADA}"
      Delete "$INSTDIR\versiones\$1\completa"
      RMDir /r "$INSTDIR\versiones\$1"
    ${EndIf}
    FindNext $0 $1
  ${Loop}
  FindClose $0
!macroend

Function BorrarOtrasVersiones
  !insertmacro BorrarVersionesSalvo "${VERSION}"
FunctionEnd

; Sets $0 when the program itself started this installer, and is closing for it.
Function PedidoPorElPrograma
  ${GetParameters} $0
  ClearErrors
  ${GetOptions} $0 "/abrir" $1
  StrCpy $0 1
  ${IfThen} ${Errors} ${|} StrCpy $0 0 ${|}
FunctionEnd

Function Abrir
  Call PedidoPorElPrograma
  ${If} $0 <> 0
  ${OrIfNot} ${Silent}
    SetOutPath $INSTDIR
    Exec '"$INSTDIR\Tavol.exe"'
  ${EndIf}
FunctionEnd

Function .onInstSuccess
  Call Abrir
FunctionEnd

; The till comes back with the version that it had. Opened before the old process ends, it would end with it.
Function .onInstFailed
  Delete "${NUEVO}"
  Call PedidoPorElPrograma
  ${If} $0 <> 0
    !insertmacro CerrarHasta Cerrado
  ${EndIf}
  Call Abrir
FunctionEnd

Function un.onInit
  !insertmacro Empezar
FunctionEnd

Section "Uninstall"
  !insertmacro CerrarHasta Cerrado
  ${If} $0 = 0
    Abort "Tavol sigue abierto: ciérralo y vuelve a desinstalar."
  ${EndIf}
  Delete "$INSTDIR\Tavol.exe"
  Delete "$DESKTOP\Tavol.lnk"
  Delete "$SMPROGRAMS\Tavol.lnk"
  DeleteRegValue HKCU "Software\Microsoft\Windows\CurrentVersion\Run" "Tavol"
  DeleteRegKey HKCU "${REGISTRO}"
  !insertmacro BorrarVersionesSalvo ""
  SetOutPath $TEMP
  RMDir /r $INSTDIR
SectionEnd
