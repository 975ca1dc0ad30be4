import type { Page } from 'puppeteer-core'

/** Replaces the system's file dialogs in a window: they always return this path. */
export const answerFileDialogs = (page: Page, path: string) =>
  page.evaluate((filePath) => {
    const answer = async () => ({ canceled: false, filePath, filePaths: [filePath] })
    Object.assign((window as any).windowController, { showOpenDialog: answer, showSaveDialog: answer })
  }, path)
