import { command } from '../ui/commands/command.ts'

const actions = () => import('./songActions.ts')

export default [
  command({
    id: 'new-song',
    title: 'Empty Song Chart',
    menuAfter: 'new-file:video',
    run: async () => (await actions()).handleNewSong(),
  }),
  command({
    id: 'import-chordpro',
    title: 'ChordPro Songs...',
    menuAfter: 'import-package',
    run: async () => (await actions()).importChordProFiles(),
  }),
  command({
    id: 'export-song',
    title: 'Export Song File',
    menuAfter: 'export-video',
    when: ({ files, activeFileId }) => files.some(({ id, song }) => id === activeFileId && song),
    run: async () => (await actions()).exportSongFile(),
  }),
]
