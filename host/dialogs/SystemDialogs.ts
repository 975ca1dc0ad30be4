import type { FileDialogOptions, OpenDialogOptions } from '#shared/windows/fileDialogs'
import type { QuestionOptions } from '../DesktopHost.ts'

/** The window that a dialog belongs to, by the number that the system has given it. */
interface Attachment {
  parent?: number
}

/** The dialogs of one system. */
export interface SystemDialogs {
  /** The chosen paths; none when the user gave up. */
  open(options: OpenDialogOptions & Attachment): Promise<string[]>
  save(options: FileDialogOptions & Attachment): Promise<string | undefined>
  /** Whether the user agreed. */
  ask(options: QuestionOptions & Attachment): Promise<boolean>
}
