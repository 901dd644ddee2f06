; Three programs from one script: "play" starts what lies beside it, "setup" installs that, "portable" keeps it to itself.
Unicode true
Name "CVO Zuvuvu"
OutFile "${OUT}"
RequestExecutionLevel user
SetCompressor /SOLID lzma
SetCompressorDictSize 64

!if "${KIND}" == "play"
  SilentInstall silent
  Section
    ; Without a console window.
    ExecShell "open" "$EXEDIR\node.exe" '"$EXEDIR\app\main.mjs"' SW_HIDE
  SectionEnd
!endif

!if "${KIND}" == "portable"
  SilentInstall silent
  Section
    StrCpy $INSTDIR "$LOCALAPPDATA\cvo-zuvuvu\${RELEASE}"
    ; Written last: a folder without it was never whole.
    IfFileExists "$INSTDIR\whole" whole
    SetOutPath "$INSTDIR"
    File /r "${FOLDER}/*.*"
    FileOpen $0 "$INSTDIR\whole" w
    FileClose $0
  whole:
    System::Call 'kernel32::SetEnvironmentVariable(t "PORTABLE_EXECUTABLE_DIR", t "$EXEDIR")'
    System::Call 'kernel32::SetEnvironmentVariable(t "CORVEL_UNPACKED", t "$INSTDIR")'
    ExecShell "open" "$INSTDIR\node.exe" '"$INSTDIR\app\main.mjs"' SW_HIDE
  SectionEnd
!endif

!if "${KIND}" == "setup"
  InstallDir "$LOCALAPPDATA\Programs\CVO Zuvuvu"
  Page directory
  Page instfiles
  UninstPage uninstConfirm
  UninstPage instfiles
  Section
    ; A game that plays holds its program, and half an update would leave a broken copy.
  again:
    Delete "$INSTDIR\node.exe"
    IfFileExists "$INSTDIR\node.exe" 0 free
    MessageBox MB_RETRYCANCEL|MB_ICONEXCLAMATION "CVO Zuvuvu is still open. Close it first." /SD IDCANCEL IDRETRY again
    Abort
  free:
    ; What an earlier version had and this one has not must not stay.
    RMDir /r "$INSTDIR\app"
    SetOutPath "$INSTDIR"
    File /r "${FOLDER}/*.*"
    WriteUninstaller "$INSTDIR\Uninstall.exe"
    CreateShortcut "$SMPROGRAMS\CVO Zuvuvu.lnk" "$INSTDIR\CVO Zuvuvu.exe"
    CreateShortcut "$DESKTOP\CVO Zuvuvu.lnk" "$INSTDIR\CVO Zuvuvu.exe"
    WriteRegStr HKCU "Software\Microsoft\Windows\CurrentVersion\Uninstall\CVO Zuvuvu" "DisplayName" "CVO Zuvuvu"
    WriteRegStr HKCU "Software\Microsoft\Windows\CurrentVersion\Uninstall\CVO Zuvuvu" "DisplayVersion" "${VERSION}"
    WriteRegStr HKCU "Software\Microsoft\Windows\CurrentVersion\Uninstall\CVO Zuvuvu" "UninstallString" '"$INSTDIR\Uninstall.exe"'
  SectionEnd
  Section "Uninstall"
    RMDir /r "$INSTDIR\app"
    Delete "$INSTDIR\node.exe"
    Delete "$INSTDIR\CVO Zuvuvu.exe"
    Delete "$INSTDIR\licence.txt"
    Delete "$INSTDIR\Uninstall.exe"
    RMDir "$INSTDIR"
    Delete "$SMPROGRAMS\CVO Zuvuvu.lnk"
    Delete "$DESKTOP\CVO Zuvuvu.lnk"
    DeleteRegKey HKCU "Software\Microsoft\Windows\CurrentVersion\Uninstall\CVO Zuvuvu"
  SectionEnd
!endif
