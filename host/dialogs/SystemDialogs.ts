import type { FileDialogOptions, OpenDialogOptions } from '#shared/windows/fileDialogs'
import type { QuestionOptions } from '../DesktopHost.ts'

/** The dialog's parent window, by its id in the system. */
interface Attachment {
  parent?: number
}

export interface SystemDialogs {
  /** Lets the user choose files or folders. Resolves with their paths; none if the user cancelled. */
  open(options: OpenDialogOptions & Attachment): Promise<string[]>
  save(options: FileDialogOptions & Attachment): Promise<string | undefined>
  ask(options: QuestionOptions & Attachment): Promise<boolean>
}
