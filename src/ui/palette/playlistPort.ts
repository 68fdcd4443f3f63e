import { toastService } from '../../services/app/toastService.ts'
import { joined } from '../requests/joined.ts'
import type { NamedPresentation, PaletteFillTarget } from './types.ts'

/** The playlist in view. Each call saves it, and answers false when that failed and the person was told. */
export interface TargetPlaylist {
  append: (presentation: NamedPresentation) => Promise<boolean>
  fill: (itemId: string, presentation: NamedPresentation) => Promise<boolean>
}
/** Null: no playlist is in view, and nothing offers to add to one. */
export const palettePlaylist = joined<{ target: TargetPlaylist | null }>({ target: null })

export async function addToTarget(
  target: TargetPlaylist,
  presentation: NamedPresentation,
  item: PaletteFillTarget | null,
): Promise<void> {
  if (item?.isDivider && presentation.ref.source !== 'hesk')
    return toastService.warning('That result can’t attach to this item — only a Hesk presentation can.')
  if (!(await (item ? target.fill(item.itemId, presentation) : target.append(presentation)))) return
  toastService.success(`Added "${presentation.name ?? 'Untitled'}" to ${item ? item.label : 'the playlist'}.`)
}
