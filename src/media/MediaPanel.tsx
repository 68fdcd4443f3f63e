import Box from '@mui/material/Box'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { pickFiles } from '../services/app/pickFiles.ts'
import { toastService } from '../services/app/toastService.ts'
import type { PlaceableMedia } from '../services/projectFolder/assets/placeableMedia.ts'
import { readDroppedMedia } from '../services/projectFolder/assets/readDroppedMedia.ts'
import { MainButton, QuietButton } from '../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
import { MediaLibrary } from './library/MediaLibrary.tsx'
import { useAssetService } from './useProjectAssets.ts'

const closeMediaPanel = () => useEditorStore.getState().closeMediaPanel()
const titles: Record<string, string> = { image: 'Choose a Picture', video: 'Choose a Video' }

/** Answers whoever called `openMediaPanel`, with a medium that is in the project by then. */
export function MediaPanel() {
  const kind = useEditorStore((state) => state.mediaPanelKind)
  const assets = useAssetService()
  const answer = useEditorStore((state) => state.mediaSelectCallback)
  const choose = (media: PlaceableMedia) => {
    if (titles[kind] && media.kind !== kind)
      return toastService.warning(`“${media.name ?? 'That'}” is no ${kind === 'image' ? 'picture' : 'video'}.`)
    // Bringing a large file in takes time, in which the question may have been taken back.
    if (useEditorStore.getState().mediaSelectCallback !== answer) return
    answer?.(media)
    closeMediaPanel()
  }
  const browse = async () => {
    const [file] = await pickFiles(titles[kind] ? `${kind}/*` : 'image/*,video/*')
    if (!file) return
    const { medias, hadReadFailure } = await readDroppedMedia({ item: null, files: [file] }, assets)
    if (medias[0]) choose(medias[0])
    else if (!hadReadFailure) toastService.warning('That is no picture and no video.')
  }
  return (
    <DialogFrame
      title={titles[kind] ?? 'Choose Media'}
      isBare
      maxWidth="md"
      onClose={closeMediaPanel}
      actions={
        <>
          <QuietButton onClick={closeMediaPanel}>Cancel</QuietButton>
          <MainButton onClick={() => void browse()}>From this computer…</MainButton>
        </>
      }
    >
      <Box sx={{ height: 460, minHeight: 0, px: 1.5 }}>
        <MediaLibrary onSelect={choose} />
      </Box>
    </DialogFrame>
  )
}
