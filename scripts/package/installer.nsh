; The application asks at its first start where this installer was downloaded from.
!macro customInstall
  ${ifNot} ${isUpdated}
    FileOpen $0 "$TEMP\selvo-zone.txt" w
    FileWriteUTF16LE /BOM $0 "$EXEPATH"
    FileClose $0
  ${endIf}
!macroend
