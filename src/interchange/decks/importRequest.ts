import { create } from 'zustand'
import { useEditorStore } from '../../hooks/useEditorStore.ts'

/** Of files that are dropped together, the first kind of this list is imported. */
export const deckEndings = { proPresenter: /\.pro(bundle)?$/i, powerPoint: /\.pptx?$/i }
export type DeckKind = keyof typeof deckEndings | 'googleSlides'

export const useImportRequest = create<{ kind: DeckKind | null; file?: File }>(() => ({ kind: null }))
export const requestDeckImport = (kind: DeckKind | null, file?: File): void => useImportRequest.setState({ kind, file })

export const deckName = ({ name }: File): string => name.replace(/\.[^.]+$/, '')

export const chordProEnding = /\.(cho|crd|chopro|chordpro)$/i
export async function importChordProFile(file: File): Promise<void> {
  const { ChordProImporter } = await import('../chordPro/readChordPro.ts')
  await (await import('./landDeck.ts')).landDeck('ChordPro', deckName(file), () => ChordProImporter.import(file))
}

/** There a sheet asks what to do with dropped files; on the other screens they are meant for what is open. */
export const showsImportSheet = (): boolean => ['home', 'projects'].includes(useEditorStore.getState().editorMode)
