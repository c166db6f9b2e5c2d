; Plays PowerShell where there is none: it keeps the message that it should have shown, and waits until that is closed.
Target amd64-unicode
RequestExecutionLevel user
SilentInstall silent
Caption "Tavol"
OutFile "${SALIDA}"
Section
  ReadEnvStr $0 "TAVOL_AVISO"
  FileOpen $1 "$EXEDIR\aviso.txt" w
  FileWriteUTF16LE $1 $0
  FileClose $1
  MessageBox MB_OK "$0"
SectionEnd
