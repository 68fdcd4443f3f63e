import FormatColorFill from '@mui/icons-material/FormatColorFill'
import LibraryAddOutlined from '@mui/icons-material/LibraryAddOutlined'
import PlaylistAdd from '@mui/icons-material/PlaylistAdd'
import { toastService } from '../../services/app/toastService.ts'
import type { PaletteAction, PaletteContext } from '../../ui/palette/types.ts'

export interface StoredPicture {
  src: string
  assetHash?: string
}

export const playlistActionLook = ({ playlistFillTarget }: PaletteContext): Omit<PaletteAction, 'run'> => ({
  id: 'add-to-playlist',
  label: playlistFillTarget ? `Add to ${playlistFillTarget.label}` : 'Add to current playlist',
  Icon: PlaylistAdd,
})

/** What the open slide can do with a picture. `store` brings it into the open project first. */
export function pictureActions(
  { setImageFill, insertImageOnCanvas }: PaletteContext,
  store: () => Promise<StoredPicture | null>,
): PaletteAction[] {
  const uses = [
    { id: 'set-as-fill', label: 'Set as fill of selection', Icon: FormatColorFill, place: setImageFill },
    { id: 'insert-layer', label: 'Insert as new layer', Icon: LibraryAddOutlined, place: insertImageOnCanvas },
  ]
  return uses.flatMap(({ place, ...look }) => {
    const run = async () => {
      const picture = await store()
      if (picture) place!(picture.src, picture.assetHash)
      else toastService.error('Could not load that image.')
    }
    return place ? [{ ...look, run }] : []
  })
}
