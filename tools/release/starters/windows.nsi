; Three programs from one script: "play" starts what lies beside it, "setup" installs that, "portable" keeps it to itself.
Unicode true
!include LogicLib.nsh
!define UNINSTALL "Software\Microsoft\Windows\CurrentVersion\Uninstall\CVO Zuvuvu"
Name "CVO Zuvuvu"
OutFile "${OUT}"
RequestExecutionLevel user
SetCompressor /SOLID lzma
SetCompressorDictSize 64

; Update checks go through the player's proxy, and trust the certificates of the system.
!macro Network
  System::Call 'kernel32::SetEnvironmentVariable(t "NODE_USE_ENV_PROXY", t "1")'
  System::Call 'kernel32::SetEnvironmentVariable(t "NODE_USE_SYSTEM_CA", t "1")'
!macroend

!if "${KIND}" == "play"
  SilentInstall silent
  Section
    !insertmacro Network
    ; Without a console window.
    ExecShell "open" "$EXEDIR\node.exe" '"$EXEDIR\app\main.mjs"' SW_HIDE
  SectionEnd
!endif

!if "${KIND}" == "portable"
  SilentInstall silent
  AllowSkipFiles off
  Function .onInstFailed
    MessageBox MB_OK|MB_ICONEXCLAMATION "There is no room to unpack CVO Zuvuvu into $INSTDIR. Free 500 MB there, then start the game again."
  FunctionEnd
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
    !insertmacro Network
    ExecShell "open" "$INSTDIR\node.exe" '"$INSTDIR\app\main.mjs"' SW_HIDE
  SectionEnd
!endif

!if "${KIND}" == "setup"
  InstallDir "$LOCALAPPDATA\Programs\CVO Zuvuvu"
  ; An update goes to the folder that the player chose before.
  InstallDirRegKey HKCU "${UNINSTALL}" "InstallLocation"
  ; A file that cannot be written ends the installation instead of leaving it out.
  AllowSkipFiles off
  Page directory
  Page instfiles
  UninstPage uninstConfirm
  UninstPage instfiles

  ; Puts 1 on the stack if the folder on it is an installed game, is empty or does not exist.
  Function mayUse
    Exch $0
    Push $1
    Push $2
    ${If} ${FileExists} "$0\Uninstall.exe"
    ${AndIf} ${FileExists} "$0\CVO Zuvuvu.exe"
      StrCpy $0 1
    ${Else}
      FindFirst $1 $2 "$0\*.*"
      StrCpy $0 1
      ${DoWhile} $2 != ""
        ${If} $2 != "."
        ${AndIf} $2 != ".."
        ; Left by an installation that was interrupted.
        ${AndIf} $2 != "update.new"
          StrCpy $0 0
        ${EndIf}
        FindNext $1 $2
      ${Loop}
      FindClose $1
    ${EndIf}
    Pop $2
    Pop $1
    Exch $0
  FunctionEnd

  ; Moves a part of the old copy aside and puts the new one in its place.
  !macro Replace NAME
    ${If} ${FileExists} "$INSTDIR\${NAME}"
      Rename "$INSTDIR\${NAME}" "$INSTDIR\update.old\${NAME}"
    ${EndIf}
    Rename "$INSTDIR\update.new\${NAME}" "$INSTDIR\${NAME}"
  !macroend
  !macro Restore NAME
    ${IfNot} ${FileExists} "$INSTDIR\update.new\${NAME}"
      Rename "$INSTDIR\${NAME}" "$INSTDIR\update.new\${NAME}"
    ${EndIf}
    ${If} ${FileExists} "$INSTDIR\update.old\${NAME}"
      Rename "$INSTDIR\update.old\${NAME}" "$INSTDIR\${NAME}"
    ${EndIf}
  !macroend

  Function .onInstFailed
    SetOutPath "$TEMP"
    RMDir /r "$INSTDIR\update.new"
  FunctionEnd

  Section
    ; A folder with other things in it gets a folder for the game.
    Push $INSTDIR
    Call mayUse
    Pop $0
    ${If} $0 == 0
      StrCpy $INSTDIR "$INSTDIR\CVO Zuvuvu"
      Push $INSTDIR
      Call mayUse
      Pop $0
      ${If} $0 == 0
        MessageBox MB_OK|MB_ICONEXCLAMATION "There are other files in $INSTDIR. Choose an empty folder." /SD IDOK
        Abort
      ${EndIf}
    ${EndIf}

    ; The old copy stays until the new one is complete: the disk may be full.
    RMDir /r "$INSTDIR\update.new"
    SetOutPath "$INSTDIR\update.new"
    File /r "${FOLDER}/*.*"
    SetOutPath "$INSTDIR"

  again:
    ; Windows lets nobody write to the program of a running game.
    ${If} ${FileExists} "$INSTDIR\node.exe"
      ClearErrors
      FileOpen $0 "$INSTDIR\node.exe" a
      ${If} ${Errors}
        MessageBox MB_RETRYCANCEL|MB_ICONEXCLAMATION "CVO Zuvuvu is still open. Close it first." /SD IDCANCEL IDRETRY again
        Abort
      ${EndIf}
      FileClose $0
    ${EndIf}

    RMDir /r "$INSTDIR\update.old"
    CreateDirectory "$INSTDIR\update.old"
    ClearErrors
    !insertmacro Replace "app"
    !insertmacro Replace "node.exe"
    !insertmacro Replace "licence.txt"
    !insertmacro Replace "CVO Zuvuvu.exe"
    ${If} ${Errors}
      !insertmacro Restore "app"
      !insertmacro Restore "node.exe"
      !insertmacro Restore "licence.txt"
      !insertmacro Restore "CVO Zuvuvu.exe"
      RMDir "$INSTDIR\update.old"
      MessageBox MB_RETRYCANCEL|MB_ICONEXCLAMATION "A file in $INSTDIR is in use. Close the programs that use it." /SD IDCANCEL IDRETRY again
      Abort
    ${EndIf}
    RMDir /r "$INSTDIR\update.old"
    RMDir "$INSTDIR\update.new"

    WriteUninstaller "$INSTDIR\Uninstall.exe"
    CreateShortcut "$SMPROGRAMS\CVO Zuvuvu.lnk" "$INSTDIR\CVO Zuvuvu.exe"
    CreateShortcut "$DESKTOP\CVO Zuvuvu.lnk" "$INSTDIR\CVO Zuvuvu.exe"
    WriteRegStr HKCU "${UNINSTALL}" "DisplayName" "CVO Zuvuvu"
    WriteRegStr HKCU "${UNINSTALL}" "DisplayVersion" "${VERSION}"
    WriteRegStr HKCU "${UNINSTALL}" "InstallLocation" "$INSTDIR"
    WriteRegStr HKCU "${UNINSTALL}" "UninstallString" '"$INSTDIR\Uninstall.exe"'
  SectionEnd
  Section "Uninstall"
    RMDir /r "$INSTDIR\app"
    Delete "$INSTDIR\node.exe"
    Delete "$INSTDIR\CVO Zuvuvu.exe"
    Delete "$INSTDIR\licence.txt"
    Delete "$INSTDIR\Uninstall.exe"
    RMDir "$INSTDIR"
    ; Copies that updates have downloaded. A portable game unpacks itself again.
    RMDir /r "$LOCALAPPDATA\cvo-zuvuvu"
    Delete "$SMPROGRAMS\CVO Zuvuvu.lnk"
    Delete "$DESKTOP\CVO Zuvuvu.lnk"
    DeleteRegKey HKCU "${UNINSTALL}"
  SectionEnd
!endif
