import { create } from 'zustand'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import type { PaletteFillTarget } from './types.ts'

interface PaletteState {
  isOpen: boolean
  /** Kept while it is closed: who adds several results searches once. */
  query: string
  providerId: string | null
  fillTarget: PaletteFillTarget | null
  /** A result is on its way to the screen behind. */
  isDragging: boolean
  /** Media that wait for the name of their presentation. */
  naming: { media: PlaceableMedia; defaultName: string; fillTarget: PaletteFillTarget | null } | null
}
export const useCommandPalette = create<PaletteState>()(() => ({
  isOpen: false,
  query: '',
  providerId: null,
  fillTarget: null,
  isDragging: false,
  naming: null,
}))

export const commandPalette = {
  open: (options: { fillTarget?: PaletteFillTarget } = {}): void =>
    useCommandPalette.setState({ isOpen: true, fillTarget: options.fillTarget ?? null }),
  close: (): void => useCommandPalette.setState({ isOpen: false, fillTarget: null, isDragging: false }),
}
