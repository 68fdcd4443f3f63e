import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import { useState, useSyncExternalStore } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { getLayerImageFill } from '../../../layers/imagePlacement.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { Hint } from '../../../ui/fields/fieldLayout.tsx'
import { BarButton, CompactNumberField, type ToolOptions } from '../optionsBar/barParts.tsx'
import type { Result } from './areaActions.ts'
import { isPixelSelectionTool, pixelSelectionStore } from './pixelSelection.ts'
import { PictureWorkNote } from '../../pictureTools/pictureWork.tsx'

// What reads pixels comes when it is asked for: the window starts without it.
const load = () => import('./areaActions.ts')
type Actions = Awaited<ReturnType<typeof load>>

interface Action {
  label: string
  title: string
  run: (actions: Actions) => Promise<Result | void>
  done?: string
}

const invert: Action = {
  label: 'Invert',
  title: 'Select everything except the current selection',
  run: (actions) => actions.invertSelection(),
}
const uses: readonly Action[] = [
  {
    label: 'Mask layer',
    title: "Paint this selection into the layer's mask — Reveal",
    run: (actions) => actions.paintSelectionIntoMask('reveal'),
    done: 'Selection added to mask',
  },
  {
    label: 'Hide',
    title: "Paint this selection into the layer's mask — Hide",
    run: (actions) => actions.paintSelectionIntoMask('hide'),
    done: 'Selection hidden via mask',
  },
  {
    label: 'Cut out',
    title: 'New layer holding only the selected pixels — the original stays untouched',
    run: (actions) => actions.cutOutSelection(),
    done: 'Cut out to a new layer',
  },
  {
    label: 'Remove',
    title: 'Take the selected things out of the picture and fill in what lies behind them, using AI',
    run: (actions) => actions.removeSelection(),
  },
]

function SelectionOptionsBar() {
  const { selection } = useSyncExternalStore(pixelSelectionStore.subscribe, pixelSelectionStore.get)
  const target = useEditorStore(({ layers, selectedLayerIds: ids }) =>
    layers.find(({ id }) => id === (selection?.layerId ?? (ids.length === 1 ? ids[0] : null))),
  )
  const isSmart = useEditorStore(({ activeTool }) => activeTool === 'select-smart')
  const [busy, setBusy] = useState<Action | null>(null)
  const isUsable = getLayerImageFill(target) !== null
  const run = async (action: Action) => {
    setBusy(action)
    const result = await load()
      .then(action.run)
      .finally(() => setBusy(null))
    if (result && !result.ok) toastService.error(result.error)
    else if (action.done) toastService.success(action.done)
  }
  const button = (action: Action) => (
    <BarButton
      key={action.label}
      title={action.title}
      disabled={!selection || !isUsable || busy !== null}
      onClick={() => void run(action)}
      {...(busy === action && { startIcon: <CircularProgress size={12} /> })}
    >
      {action.label}
    </BarButton>
  )
  return (
    <Box data-selection-options-bar="" sx={{ display: 'contents' }}>
      {!isUsable && (
        <Hint isWarning={!!target}>{`Select ${target ? 'an image' : 'a'} layer to use this selection`}</Hint>
      )}
      {isSmart && target && (
        <CompactNumberField
          label="Brush"
          min={4}
          max={400}
          value={Math.round(pixelSelectionStore.getBrushRadius(target))}
          onChange={pixelSelectionStore.setBrushRadius}
        />
      )}
      <CompactNumberField
        label="Feather"
        endAdornment="px"
        min={0}
        max={500}
        value={pixelSelectionStore.getFeather()}
        onChange={pixelSelectionStore.setFeather}
      />
      <CompactNumberField
        label="Expand"
        endAdornment="px"
        min={-500}
        max={500}
        value={pixelSelectionStore.getExpand()}
        onChange={pixelSelectionStore.setExpand}
      />
      {button(invert)}
      <BarButton title="Deselect (Esc)" disabled={!selection} onClick={pixelSelectionStore.deselectAll}>
        Deselect
      </BarButton>
      {uses.map(button)}
      <PictureWorkNote />
    </Box>
  )
}

export default {
  order: 10,
  isFor: ({ activeTool }) =>
    isPixelSelectionTool(activeTool) || (activeTool === 'select' && pixelSelectionStore.getSelection() !== null),
  Options: SelectionOptionsBar,
} satisfies ToolOptions
