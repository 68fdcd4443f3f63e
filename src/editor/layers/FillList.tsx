import Add from '@mui/icons-material/Add'
import Close from '@mui/icons-material/Close'
import Visibility from '@mui/icons-material/VisibilityOutlined'
import VisibilityOff from '@mui/icons-material/VisibilityOffOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import { useState } from 'react'
import { createFill } from '../../fills/createFill.ts'
import { getEffectEntry } from '../../fills/effectCatalog.ts'
import type { ColorStop, Fill } from '../../fills/fill.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { withLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import { toastService } from '../../services/app/toastService.ts'
import { ColorSwatch } from '../colors/ColorSwatch.tsx'
import { IconToggle } from '../inspector/IconToggle.tsx'
import { fillsOf, recolored } from '../properties/layerPaint.ts'
import { pickMedia } from '../properties/pickMedia.ts'

const kinds = { color: 'Color', gradient: 'Gradient', image: 'Image', video: 'Video', repeat: 'Repeat' } as const
type Kind = keyof typeof kinds
const nameOf = ({ type }: Fill) => kinds[type as Kind] ?? getEffectEntry(type)?.label ?? type

export const takesFills = ({ type }: Layer): boolean => type === 'shape' || type === 'vector' || type === 'text'

const pushHistory = () => useEditorStore.getState().pushHistory()
/** From the list as it is now: a drag in the colour picker lasts longer than one drawing of the panel. */
function changeFills(layerId: string, change: (fills: Fill[]) => Fill[]): void {
  const state = useEditorStore.getState()
  const layer = state.layers.find(({ id }) => id === layerId)
  if (layer) state.updateLayer(layerId, withLayerFills(layer, change(fillsOf(layer))))
}

async function addFill(layerId: string, kind: Kind): Promise<void> {
  const isMedium = kind === 'image' || kind === 'video'
  const media = isMedium ? await pickMedia(kind) : null
  if (isMedium && !media) return
  const { src, assetHash } = media ?? {}
  const made = createFill(kind)
  const fill = media ? { ...made, [kind]: { ...made[kind as 'image'], src, ...(assetHash && { assetHash }) } } : made
  changeFills(layerId, (fills) => [...fills, fill])
  pushHistory()
}

const withStop = (fill: Fill, at: number, color: string): Fill => {
  const stops = fill.gradient!.colorStops.map((stop, index): ColorStop => {
    if (index !== at) return stop
    const { colorRef: _chosenBefore, ...own } = stop
    return { ...own, color }
  })
  return { ...fill, gradient: { ...fill.gradient!, colorStops: stops } }
}

function FillRow({ layer, fill }: { layer: Layer; fill: Fill }) {
  const change = (next: (fill: Fill) => Fill) =>
    changeFills(layer.id, (fills) => fills.map((one) => (one.id === fill.id ? next(one) : one)))
  const name = nameOf(fill)
  const isShown = fill.visible !== false
  const stops = fill.type === 'gradient' ? (fill.gradient?.colorStops ?? []) : []
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.75, height: 28 }}>
      <Box sx={{ flex: 1, color: isShown ? 'text.primary' : 'text.disabled' }}>{name}</Box>
      {fill.type === 'color' && (
        <ColorSwatch
          label="Fill"
          sizePx={20}
          color={fill.color ?? '#ffffff'}
          onChange={(color) => change((one) => recolored(one, color))}
          onChangeComplete={pushHistory}
        />
      )}
      {stops.map((stop, at) => (
        <ColorSwatch
          // Stops have no names of their own.
          // eslint-disable-next-line react/no-array-index-key
          key={at}
          label={`Gradient color ${at + 1}`}
          sizePx={20}
          color={stop.color}
          onChange={(color) => change((one) => withStop(one, at, color))}
          onChangeComplete={pushHistory}
        />
      ))}
      <IconToggle
        name={`${isShown ? 'Hide' : 'Show'} fill: ${name}`}
        onClick={() => {
          change((one) => ({ ...one, visible: !isShown }))
          pushHistory()
        }}
      >
        {isShown ? <Visibility /> : <VisibilityOff />}
      </IconToggle>
      <IconToggle
        name={`Remove fill: ${name}`}
        onClick={() => {
          changeFills(layer.id, (fills) => fills.filter(({ id }) => id !== fill.id))
          pushHistory()
        }}
      >
        <Close />
      </IconToggle>
    </Box>
  )
}

/** Everything that paints the layer, what lies on top first. */
export function FillList({ layer }: { layer: Layer }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const add = (kind: Kind) => () => {
    setAnchor(null)
    addFill(layer.id, kind).catch((error: unknown) => {
      console.error('[LayersPanel] The fill could not be added:', error)
      toastService.error('That could not be added to the layer.')
    })
  }
  return (
    <Box role="group" aria-label="Fills">
      {fillsOf(layer)
        .toReversed()
        .map((fill) => (
          <FillRow key={fill.id} layer={layer} fill={fill} />
        ))}
      <Button
        size="small"
        color="inherit"
        startIcon={<Add />}
        aria-haspopup="menu"
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      >
        Add fill
      </Button>
      <Menu
        open={anchor !== null}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        slotProps={{ list: { dense: true } }}
      >
        {(Object.keys(kinds) as Kind[]).map((kind) => (
          <MenuItem key={kind} onClick={add(kind)}>
            {kinds[kind]}
          </MenuItem>
        ))}
      </Menu>
    </Box>
  )
}
