// How pages and the main process ask for the system's file dialogs.

export interface FileFilter {
  name: string
  /** Without the dot; "*" stands for any. */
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
