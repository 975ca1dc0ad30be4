// Options of the system's file dialogs.

export interface FileFilter {
  name: string
  /** Extensions of the files that the dialog shows, without the dot. "*" allows any. */
  extensions: string[]
}

export interface FileDialogOptions {
  title?: string
  message?: string
  defaultPath?: string
  filters?: FileFilter[]
}

export interface OpenDialogOptions extends FileDialogOptions {
  properties?: ('openFile' | 'openDirectory' | 'multiSelections' | 'createDirectory')[]
}
