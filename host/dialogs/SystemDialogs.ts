import type { OpenDialogOptions, QuestionOptions, SaveDialogOptions } from '../DesktopHost.ts'

/** The dialogs of one system. */
export interface SystemDialogs {
  /** The chosen paths; none when the user gave up. */
  open(options: OpenDialogOptions): Promise<string[]>
  save(options: SaveDialogOptions): Promise<string | undefined>
  ask(options: QuestionOptions): Promise<{ isAgreed: boolean; isChecked: boolean }>
}
