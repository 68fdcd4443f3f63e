import ArrowBack from '@mui/icons-material/ArrowBack'
import ArrowForward from '@mui/icons-material/ArrowForward'
import Block from '@mui/icons-material/Block'
import LayersOutlined from '@mui/icons-material/LayersOutlined'
import SubjectOutlined from '@mui/icons-material/SubjectOutlined'
import WallpaperOutlined from '@mui/icons-material/WallpaperOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Tooltip from '@mui/material/Tooltip'
import { livePalette } from '../../../../app/index.ts'
import type { EditorState } from '../../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { buildStateOf } from '../../air/activation.ts'
import { ovcClearAll, ovcClearBackground, ovcClearSlide } from '../../air/clears.ts'
import { ovcClearOverlays } from '../../air/overlays.ts'
import { ovcNextSlide, ovcPrevSlide } from '../../air/stepping.ts'
import { isRunningPlaylist } from '../../deck/deck.ts'
import { focusRing } from '../controls.tsx'

const { accent, error, surfaceElevated, textPrimary, textSecondary } = livePalette
const buttonLook = {
  flex: 1,
  minWidth: 0,
  fontWeight: 600,
  color: textPrimary,
  bgcolor: surfaceElevated,
  border: '1px solid var(--border-strong)',
  borderRadius: 'var(--radius-lg)',
  '&:hover': { filter: 'brightness(1.2)' },
  '&:active': { transform: 'translateY(1px)' },
  '&.Mui-disabled': { opacity: 0.4 },
  ...focusRing,
}
const stepLook = { ...buttonLook, gap: 0.75, height: 48, fontSize: 15 }

function BuildProgress() {
  const build = buildStateOf(useEditorStore((state) => state.ovcLiveSlide))
  return (
    build && (
      <Box
        data-testid="live-step-progress"
        sx={{ width: 36, alignSelf: 'center', fontSize: 12, textAlign: 'center', color: textSecondary }}
      >
        {`Build ${build.step}\u00a0/\u00a0${build.count}`}
      </Box>
    )
  )
}

export function LiveStepControls() {
  // An item without slides can still be started.
  const isEmpty = useEditorStore((state) => !state.ovcCurrentPresentationSlides.length && !isRunningPlaylist(state))
  return (
    <Box data-testid="live-step-controls" sx={{ display: 'flex', gap: 1 }}>
      <ButtonBase
        data-testid="live-step-prev"
        title="Previous (←)"
        aria-keyshortcuts="ArrowLeft"
        disabled={isEmpty}
        onClick={() => void ovcPrevSlide()}
        sx={stepLook}
      >
        <ArrowBack sx={{ fontSize: 18 }} />
        Previous
      </ButtonBase>
      <BuildProgress />
      <ButtonBase
        data-testid="live-step-next"
        title="Next (→)"
        aria-keyshortcuts="ArrowRight"
        disabled={isEmpty}
        onClick={() => void ovcNextSlide()}
        sx={{ ...stepLook, bgcolor: '#2570d4', borderColor: accent }}
      >
        Next
        <ArrowForward sx={{ fontSize: 18 }} />
      </ButtonBase>
    </Box>
  )
}

const hasOverlays = (state: EditorState) => state.ovcActiveOverlayIds.length > 0
const hasSlide = (state: EditorState) => state.ovcLiveSlide !== null
const hasBackground = (state: EditorState) => state.ovcLiveBackground !== null
export const hasAnything = (state: EditorState): boolean =>
  hasOverlays(state) || hasSlide(state) || hasBackground(state)

const clearButtonSpecs = [
  { label: 'All', name: 'Clear all', keys: 'F1', Icon: Block, isOn: hasAnything, clear: ovcClearAll },
  {
    label: 'Ovr',
    name: 'Clear overlays',
    keys: 'F4',
    Icon: LayersOutlined,
    isOn: hasOverlays,
    clear: ovcClearOverlays,
  },
  { label: 'Slide', name: 'Clear slide', keys: 'F2', Icon: SubjectOutlined, isOn: hasSlide, clear: ovcClearSlide },
  {
    label: 'BG',
    name: 'Clear background',
    keys: 'F3',
    Icon: WallpaperOutlined,
    isOn: hasBackground,
    clear: ovcClearBackground,
  },
]

/** Never disabled: after a restart the screens may show what the console doesn't know of. */
function ClearButton({ label, name, keys, Icon, isOn, clear }: (typeof clearButtonSpecs)[number]) {
  const isShowing = useEditorStore(isOn)
  const tint = isShowing ? { bgcolor: `${error}38`, borderColor: error } : { color: textSecondary }
  return (
    <Tooltip title={`${name} (${keys})`} describeChild disableInteractive enterDelay={500}>
      <ButtonBase
        aria-label={name}
        aria-keyshortcuts={keys}
        aria-pressed={isShowing}
        onClick={() => void clear()}
        sx={{ ...buttonLook, flexDirection: 'column', height: 44, fontSize: 11, textTransform: 'uppercase', ...tint }}
      >
        <Icon sx={{ fontSize: 18 }} />
        {label}
      </ButtonBase>
    </Tooltip>
  )
}

/** Red while their layer has something on air. */
export const ClearLayerButtons = () => (
  <Box role="group" aria-label="Clear" sx={{ display: 'flex', alignItems: 'center', gap: 0.75 }}>
    <Box aria-hidden sx={{ fontSize: 12, color: textSecondary }}>
      Clear
    </Box>
    {clearButtonSpecs.map((spec) => (
      <ClearButton key={spec.name} {...spec} />
    ))}
  </Box>
)
