import type { ProjectEntry } from '../content/ProjectEntry.ts'
import type { ModFile } from '../instance/mods/ModFile.ts'
import { BuiltinImages } from '../kit/BuiltinImages.ts'

export function describeMod({ modId, name, icon, authors, description, modrinth, curseforge }: ModFile) {
  if (modId === 'OptiFine') return optifine
  return {
    id: modrinth?.projectId ?? String(curseforge?.projectId ?? name),
    title: name,
    author: authors[0] ?? '',
    icon,
    description,
  }
}

/** The row of OptiFine. Its files have no icon and a different name in each version, and no market has it. */
export const optifine = {
  id: 'OptiFine',
  icon: BuiltinImages.optifine,
  title: 'Optifine',
  author: 'sp614x',
  description:
    'Optifine is a Minecraft optimization mod. It allows Minecraft to run faster and look better with full support for HD textures and many configuration options.',
} satisfies Partial<ProjectEntry>
