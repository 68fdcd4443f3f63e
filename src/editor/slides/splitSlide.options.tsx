import VerticalSplit from '@mui/icons-material/HorizontalSplitOutlined'
import { songLayerOf } from '../../content/songs/songSlides.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import { BarButton, type ToolOptions } from '../canvas/optionsBar/barParts.tsx'
import { shownWords } from '../canvas/typing/writeText.ts'

function typedSongLayer({ textEditTargetId, layers, slides, activeSlideId }: EditorState) {
  if (!textEditTargetId) return undefined
  const isFlowed = slides.find(({ id }) => id === activeSlideId)?.contentSource?.role === 'lyrics'
  const layer = songLayerOf(layers) ?? (isFlowed ? layers.find(({ spineOrigin }) => spineOrigin) : undefined)
  return layer?.id === textEditTargetId ? layer : undefined
}

async function splitAtCursor(): Promise<void> {
  const state = useEditorStore.getState()
  const { activeLanguageCode: active, textSelection } = state
  const wordsBefore = shownWords(typedSongLayer(state)!.text!, { active, primary: active }).slice(
    0,
    textSelection?.startIndex ?? 0,
  )
  const { splitOpenSlideAfter } = await import('../../hooks/songs/songSlideBreaks.ts')
  state.endTextEdit()
  if (!splitOpenSlideAfter(wordsBefore)) toastService.info('Put the cursor where the next slide is to begin.')
}

const SplitSlideButton = () => (
  // The cursor must stay where it is.
  <BarButton startIcon={<VerticalSplit />} onMouseDown={(event) => event.preventDefault()} onClick={splitAtCursor}>
    Split slide here
  </BarButton>
)

export default {
  order: 5,
  isFor: (state) => typedSongLayer(state) !== undefined,
  Options: SplitSlideButton,
} satisfies ToolOptions
