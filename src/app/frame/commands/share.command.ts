import { command } from '../../commands/command.ts'
import { exportPackage } from '../files/exportPackage.ts'
import { laterState } from '../files/laterState.ts'
import { exportManifest, generateAllExports, importManifestFile, shareAsFile } from '../files/shareFile.ts'
import { projectFolder } from '../../projectFolder.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'

function pickJsonFile(): Promise<File | null> {
  return new Promise((resolve) => {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept: '.json,application/json' })
    input.addEventListener('change', () => resolve(input.files?.[0] ?? null))
    input.addEventListener('cancel', () => resolve(null))
    input.click()
  })
}

export default [
  command({
    id: 'export-package',
    when: () => projectFolder().project !== null,
    run: exportPackage,
  }),
  command({
    id: 'share-standalone-hesk',
    run: ({ getState }) => shareAsFile(getState),
  }),
  command({
    id: 'generate-exports',
    isThere: () => projectFolder().exportManager !== null,
    run: generateAllExports,
  }),
  command({
    id: 'import-manifest',
    run: async () => {
      const file = await pickJsonFile()
      if (file) await importManifestFile(file)
    },
  }),
  command({
    id: 'export-manifest',
    title: 'Export Manifest...',
    menuAfter: 'generate-exports',
    isThere: () => Boolean(laterState(useEditorStore.getState).manifest),
    run: ({ getState }) => exportManifest(getState),
  }),
]
