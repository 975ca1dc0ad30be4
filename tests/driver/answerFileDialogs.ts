import type { Page } from 'puppeteer-core'

/** Stands in for the system's file dialogs of a window: whatever they ask, this path is chosen. */
export const answerFileDialogs = (page: Page, path: string) =>
  page.evaluate((filePath) => {
    const answer = async () => ({ canceled: false, filePath, filePaths: [filePath] })
    Object.assign((window as any).windowController, { showOpenDialog: answer, showSaveDialog: answer })
  }, path)
