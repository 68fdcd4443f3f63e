import { useState } from 'react'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import {
  createPresentationFromMedia,
  type NewContentLocation,
} from '../../projects/newPresentation/createPresentationFromMedia.ts'
import { NewPresentationDialog } from '../../projects/newPresentation/NewPresentationDialog.tsx'
import { useCommandPalette } from '../../ui/palette/paletteState.ts'
import { addToTarget, palettePlaylist } from '../../ui/palette/playlistPort.ts'
import type { PaletteFillTarget } from '../../ui/palette/types.ts'

const failed = 'Could not create the presentation.'
const close = () => useCommandPalette.setState({ naming: null })

interface Props {
  media: PlaceableMedia
  defaultName: string
  fillTarget: PaletteFillTarget | null
}
/** Media can't join a playlist by themselves: they become a presentation first. */
export function NameNewPresentation({ media, defaultName, fillTarget }: Props) {
  const [isCreating, setCreating] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const create = async (name: string, saveLocation: NewContentLocation) => {
    setCreating(true)
    setError(null)
    try {
      const made = await createPresentationFromMedia({ medias: [media], name, saveLocation })
      const { target } = palettePlaylist()
      if (!made || !target) throw new Error(failed)
      await addToTarget(target, { ref: { source: 'hesk', ...made }, name }, fillTarget)
      close()
    } catch (problem) {
      setError((problem instanceof Error && problem.message) || failed)
      setCreating(false)
    }
  }
  return (
    <NewPresentationDialog
      defaultName={defaultName}
      isCreating={isCreating}
      error={error}
      onClose={close}
      onConfirm={(name, location) => void create(name, location)}
    />
  )
}
