import type { ComponentType } from 'react'
import { PlaylistPanel } from '../../../playlists/index.ts'

/** What other areas bring to the console; null leaves it out. */
export const consoleParts: {
  /** The order of the service, in a column at the left. */
  PlaylistPanel: ComponentType | null
} = {
  PlaylistPanel,
}
