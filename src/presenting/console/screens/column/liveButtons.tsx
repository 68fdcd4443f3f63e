import ArrowBack from '@mui/icons-material/ArrowBack'
import ArrowForward from '@mui/icons-material/ArrowForward'
import Block from '@mui/icons-material/Block'
import LayersOutlined from '@mui/icons-material/LayersOutlined'
import SubjectOutlined from '@mui/icons-material/SubjectOutlined'
import VolumeOffOutlined from '@mui/icons-material/VolumeOffOutlined'
import WallpaperOutlined from '@mui/icons-material/WallpaperOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Tooltip from '@mui/material/Tooltip'
import type { MouseEvent } from 'react'
import { livePalette } from '../../../../ui/theme/livePalette.ts'
import type { EditorState } from '../../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { buildStateOf } from '../../air/activation.ts'
import { ovcRunClear } from '../../air/clears.ts'
import { ovcNextSlide, ovcPrevSlide } from '../../air/stepping.ts'
import { isRunningPlaylist } from '../../deck/deck.ts'
import { focusRing, inLowWindow } from '../controls.tsx'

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
/** With the focus, what was clicked last would take the space bar that is meant for the next slide. */
function leaveFocus(event: MouseEvent): void {
  event.preventDefault()
  ;(document.activeElement as HTMLElement | null)?.blur()
}
const stepLook = { ...buttonLook, gap: 0.75, height: 48, fontSize: 15, [inLowWindow]: { height: 40 } }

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

export function LiveStepControls({ isAlwaysOn = false }) {
  // An item without slides can still be started, and one that is being read as soon as it has come.
  const hasOwn = useEditorStore(
    (state) => state.ovcCurrentPresentationSlides.length > 0 || isRunningPlaylist(state) || state.ovcIsDeckComing,
  )
  const isEmpty = !isAlwaysOn && !hasOwn
  return (
    <Box data-testid="live-step-controls" sx={{ display: 'flex', gap: 1 }}>
      <ButtonBase
        data-testid="live-step-prev"
        title="Previous (←)"
        aria-keyshortcuts="ArrowLeft"
        disabled={isEmpty}
        onMouseDown={leaveFocus}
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
        onMouseDown={leaveFocus}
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
  { label: 'All', name: 'Clear all', keys: 'F1', Icon: Block, isOn: hasAnything, kind: 'all' },
  {
    label: 'Ovr',
    name: 'Clear overlays',
    keys: 'F4',
    Icon: LayersOutlined,
    isOn: hasOverlays,
    kind: 'overlays',
  },
  { label: 'Slide', name: 'Clear slide', keys: 'F2', Icon: SubjectOutlined, isOn: hasSlide, kind: 'slide' },
  {
    label: 'BG',
    name: 'Clear background',
    keys: 'F3',
    Icon: WallpaperOutlined,
    isOn: hasBackground,
    kind: 'background',
  },
  { label: 'Aud', name: 'Clear audio', keys: undefined, Icon: VolumeOffOutlined, isOn: () => false, kind: 'audio' },
] as const

const clearLook = {
  ...buttonLook,
  flexDirection: 'column',
  height: 44,
  fontSize: 11,
  textTransform: 'uppercase',
  [inLowWindow]: { height: 36, lineHeight: 1.1 },
} as const
/** Never disabled: after a restart the screens may show what the console doesn't know of. */
function ClearButton({ label, name, keys, Icon, isOn, kind }: (typeof clearButtonSpecs)[number]) {
  const isShowing = useEditorStore(isOn)
  const tint = isShowing ? { bgcolor: `${error}38`, borderColor: error } : { color: textSecondary }
  return (
    <Tooltip title={keys ? `${name} (${keys})` : name} describeChild disableInteractive enterDelay={500}>
      <ButtonBase
        aria-label={name}
        aria-keyshortcuts={keys}
        aria-pressed={isShowing}
        aria-disabled={kind === 'all' && !isShowing}
        onMouseDown={leaveFocus}
        onClick={() => void ovcRunClear(kind)}
        sx={{ ...clearLook, ...tint }}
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
