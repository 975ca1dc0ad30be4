import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { IconSet, LauncherAppManifest } from '#shared/apps/LauncherAppManifest'
import { ENOENT_ERROR, isSystemError } from '../../files/presence.ts'
import { replaceFile } from '../../files/replaceFile.ts'

const RECORD_FILE = 'app.tarqx'

/** Manifest of a launcher app. It comes from the web, so its fields may have any type. */
export type WebManifest = Record<string, unknown>

export function createAppRecord(url: string, manifest: WebManifest): LauncherAppManifest {
  const getText = (name: string) => (typeof manifest[name] === 'string' ? toLine(manifest[name]) : '')
  const getLength = (name: string, fallback: number) => (Number.isFinite(manifest[name]) ? Number(manifest[name]) : fallback)
  const icons = getIcons(manifest.iconUrls)
  return {
    name: getText('name'),
    description: getText('description'),
    screenshots: Array.isArray(manifest.screenshots) ? manifest.screenshots : [],
    iconUrls: icons,
    url,
    iconSets: icons,
    minHeight: getLength('minHeight', 600),
    minWidth: getLength('minWidth', 800),
    defaultHeight: getLength('defaultHeight', 600),
    defaultWidth: getLength('defaultWidth', 800),
    ratio: manifest.ratio === true,
    backgroundColor: getText('backgroundColor'),
    vibrancy: false,
  }
}

function getIcons(icons: unknown): IconSet | undefined {
  if (typeof icons !== 'object' || !icons) return undefined
  return Object.fromEntries(Object.entries(icons).filter(([, icon]) => typeof icon === 'string'))
}

/** Replaces line breaks, which could add entries to a shortcut file. */
export function toLine(text: string): string {
  return text.replace(/[\r\n]+/g, ' ')
}

export async function readAppRecord(folder: string): Promise<LauncherAppManifest | undefined> {
  const content = await readFile(join(folder, RECORD_FILE), 'utf8').catch((error) => {
    if (!isSystemError(error, ENOENT_ERROR, 'ENOTDIR')) throw error
  })
  return content === undefined ? undefined : JSON.parse(content)
}

export async function writeAppRecord(folder: string, app: LauncherAppManifest) {
  await replaceFile(join(folder, RECORD_FILE), JSON.stringify(app))
}
