import { defineComponent } from 'vue'
import { useFileDrop } from '../content/useFileDrop.ts'
import { useMisplacedFiles } from '../content/useMisplacedFiles.ts'
import { useDialog } from '../shell/dialogs/useDialog.ts'

/** Takes modpacks that are dropped on a page without a use for files, and names the page for all else. There is nothing to see of it. */
export const ModpackDrop = defineComponent(() => {
  const { show: askAboutModpack } = useDialog('HomeDropModpackDialog')
  const namePages = useMisplacedFiles()
  useFileDrop(async (files) => {
    const [file = ''] = await namePages(files)
    // No modpack was found in it. Here it can hardly be anything else, and whoever says so is told what is wrong with it.
    if (/\.zip$/i.test(file)) askAboutModpack(file)
  })
  return () => undefined
})
