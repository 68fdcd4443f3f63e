import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import Switch from '@mui/material/Switch'
import { useRef } from 'react'
import { withFileMutation } from '../../hooks/editorStore/withFileMutation.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { toastService } from '../../services/app/toastService.ts'
import { findBackgroundLayer, type BackgroundKind } from '../../services/projectFolder/assets/mediaLayers.ts'
import { useActiveSlideSummary } from '../canvas/useActiveSlideSummary.ts'
import { ColorSwatch } from '../../ui/colors/ColorSwatch.tsx'
import { EyedropperButton } from '../../ui/colors/EyedropperButton.tsx'
import { toHexColor } from '../../ui/colors/toHexColor.ts'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import { pickMedia } from './pickMedia.ts'

const { getState } = useEditorStore

function backgroundKind(layer: Layer | undefined): BackgroundKind {
  const { shape, image } = layer ?? {}
  const first = shape?.fills?.[0]?.type as BackgroundKind | undefined
  if (first === 'video' || first === 'image') return first
  if (first === 'gradient' || shape?.gradient) return 'gradient'
  if (shape?.imageFill?.src) return image?.['type'] === 'video' ? 'video' : 'image'
  return 'color'
}

function setColor(color: string): void {
  getState().updateDesignBackground(color)
  const layer = findBackgroundLayer(getState().layers)
  if (layer?.shape?.fill && backgroundKind(layer) === 'color')
    getState().updateLayer(layer.id, { shape: { ...layer.shape, fill: color } })
}

/** One undo step for a change of the slide itself, which the layers' steps don't hold. */
const asStep = (label: string, change: () => void) => withFileMutation(getState, getState().activeFileId, label, change)

async function place(kind: 'image' | 'video' | 'gradient'): Promise<void> {
  const background = kind === 'gradient' ? { kind } : await pickMedia(kind)
  const { activeSlideId } = getState()
  if (!background || !activeSlideId) return
  getState().setSlideBackground(activeSlideId, background)
  getState().deselectAll()
}
const tryToPlace = (kind: 'image' | 'video' | 'gradient') => () =>
  place(kind).catch((error: unknown) => {
    console.error('[SlideBackground]', error)
    toastService.error('That could not be set as the background.')
  })

const choices = [
  ['image', 'Image…'],
  ['video', 'Video…'],
  ['gradient', 'Gradient'],
] as const
const chips: Record<BackgroundKind, string> = {
  image: 'Image bg',
  video: 'Video bg',
  gradient: 'Gradient bg',
  color: 'Color bg',
}

function ColorRow({ color }: { color: string }) {
  const before = useRef<string | null>(null)
  const write = (next: string) => {
    before.current ??= color
    setColor(next)
  }
  const finish = () => {
    const [from, to] = [before.current, getState().getCurrentVariant()?.backgroundColor]
    before.current = null
    if (!from || !to || from === to) return
    // What was shown while the colour was being found is no step: only from the first to the last.
    setColor(from)
    asStep('Change background', () => setColor(to))
  }
  const pick = (next: string) => asStep('Change background', () => setColor(next))
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: 'auto auto 1fr', gap: 0.75, alignItems: 'center' }}>
      <ColorSwatch label="Background color" sizePx={32} color={color} onChange={write} onChangeComplete={finish} />
      <EyedropperButton onColorPick={pick} />
      <CommitTextField
        label="Background hex color"
        showsLabel={false}
        commitOnValidHex
        value={toHexColor(color)}
        onChange={write}
        onCommit={finish}
      />
    </Box>
  )
}

/** What lies behind everything on the slide: a colour, and over it a gradient, a picture or a clip. */
export function SlideBackgroundSection() {
  const layer = useEditorStore((state) => findBackgroundLayer(state.layers))
  const isOn = useEditorStore((state) => {
    const color = state.getCurrentVariant()?.backgroundColor
    return Boolean(color) && color !== 'transparent'
  })
  const summary = useActiveSlideSummary()
  const kind = backgroundKind(layer)
  return (
    <Box component="section" data-section-panel="background" sx={{ display: 'grid', gap: 1, p: 1.5 }}>
      <Box
        component="label"
        sx={{ display: 'flex', justifyContent: 'space-between', alignItems: 'center', fontSize: 12, fontWeight: 600 }}
      >
        Background
        <Switch
          size="small"
          checked={isOn}
          onChange={(_event, isNowOn) =>
            asStep('Change background', () => getState().toggleDesignBackgroundEnabled(isNowOn))
          }
        />
      </Box>
      {isOn && <ColorRow color={summary?.background.color || '#000000'} />}
      {isOn && (
        <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(3, 1fr)', gap: 0.75 }}>
          {choices.map(([choice, label]) => (
            <Button
              key={choice}
              size="small"
              variant="outlined"
              color={layer && kind === choice ? 'primary' : 'inherit'}
              onClick={tryToPlace(choice)}
              sx={{ minWidth: 0, px: 0.5, ...(!(layer && kind === choice) && { borderColor: 'divider' }) }}
            >
              {label}
            </Button>
          ))}
        </Box>
      )}
      {layer && (
        <Box sx={{ display: 'flex', justifyContent: 'space-between' }}>
          <Chip size="small" label={chips[kind]} />
          <Button size="small" color="error" onClick={() => getState().deleteLayer(layer.id)}>
            Clear
          </Button>
        </Box>
      )}
    </Box>
  )
}
