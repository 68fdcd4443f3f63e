import { create } from 'zustand'

/** Of files that are dropped together, the first kind of this list is imported. */
export const deckEndings = { proPresenter: /\.pro(bundle)?$/i, powerPoint: /\.pptx?$/i }
export type DeckKind = keyof typeof deckEndings

export const useImportRequest = create<{ kind: DeckKind | null; file?: File }>(() => ({ kind: null }))
export const requestDeckImport = (kind: DeckKind | null, file?: File): void => useImportRequest.setState({ kind, file })
