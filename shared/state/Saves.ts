/*
 * Keeps a list of saves identified by their paths, which is replaced as a whole or changed one
 * save at a time.
 */
import type { InstanceSaveMetadata } from '../saves/Save.ts'

export class Saves {
  static readonly stateName = 'Saves'
  static readonly mutations = ['instanceSaves', 'instanceSaveUpdate', 'instanceSaveRemove'] as const

  saves: InstanceSaveMetadata[] = []

  instanceSaves(saves: InstanceSaveMetadata[]) {
    this.saves = saves
  }

  instanceSaveUpdate(save: InstanceSaveMetadata) {
    const existing = this.saves.find(({ path }) => path === save.path)
    // Merged into the existing object, so properties missing from the update keep their values.
    if (existing) Object.assign(existing, save)
    else this.saves.push(save)
  }

  instanceSaveRemove(path: string) {
    this.saves = this.saves.filter((save) => save.path !== path)
  }
}
