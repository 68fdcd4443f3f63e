import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import { useEffect, useState } from 'react'
import { previewVoteReveal } from '../../../content/components/question.ts'
import type { StateLook } from '../../../content/components/stateLooks.ts'
import type { Fill } from '../../../fills/fill.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { getLayerFills } from '../../../layers/fillLists.ts'
import type { Layer } from '../../../layers/layer.ts'
import { Caption } from '../../../ui/fields/fieldLayout.tsx'
import { LabeledSlider } from '../../../ui/fields/LabeledSlider.tsx'
import { FillStackRows } from '../../inspector/fills/FillStackPanel.tsx'
import { buildStrokesPatch, getLayerStrokes } from '../strokes/strokeEdits.ts'
import { StrokesPanel } from '../strokes/strokes.section.tsx'
import { thenStep, type SectionProps } from '../section.ts'

const { getState } = useEditorStore
const stateNames = { idle: 'Idle', selected: 'Selected', correct: 'Correct', incorrect: 'Incorrect' }

const lookOf = (layer: Layer, state: string): Required<StateLook> => ({
  fills: getLayerFills(layer),
  strokes: getLayerStrokes(layer),
  opacity: layer.opacity,
  ...layer.states?.[state],
})

/** How an answer looks while it is pressed, right or wrong. The canvas shows the state that is edited. */
export default function LayerStatesSection({ layer, onTextChange, pushHistory }: SectionProps) {
  const [state, setState] = useState('idle')
  const [isRevealing, setRevealing] = useState(false)
  const { id: layerId } = layer
  const layerNow = () => getState().layers.find(({ id }) => id === layerId) ?? layer
  useEffect(() => {
    const { layers } = getState()
    const own = layers.find(({ id }) => id === layerId)
    if (isRevealing && own) getState().setPreviewLayerStates(previewVoteReveal(own, layers))
    else getState().setPreviewLayerState({ layerId, state })
    return () => useEditorStore.setState({ previewLayerState: null, previewLayerStates: null })
  }, [layerId, state, isRevealing])
  const write = (look: StateLook) => {
    const { states } = layerNow()
    getState().updateLayer(layerId, { states: { ...states, [state]: { ...states?.[state], ...look } } })
  }
  const choose = (name: string) => {
    setRevealing(false)
    setState(name)
  }
  const { fills, strokes, opacity } = lookOf(layer, state)
  const inThisState = { ...layer, ...buildStrokesPatch(layer, strokes) }
  const stack = {
    read: () => lookOf(layerNow(), state).fills,
    write: (next: Fill[]) => write({ fills: next }),
    commit: pushHistory,
  }
  return (
    <>
      <Box role="group" aria-label="State" sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.5 }}>
        {Object.entries(stateNames).map(([name, label]) => (
          <Chip
            key={name}
            size="small"
            label={label}
            aria-pressed={name === state}
            color={name === state ? 'primary' : 'default'}
            variant={name === state ? 'filled' : 'outlined'}
            onClick={() => choose(name)}
            sx={{ fontWeight: layer.states?.[name] ? 700 : 400 }}
          />
        ))}
      </Box>
      {state !== 'idle' && (
        <Button size="small" variant="outlined" onClick={() => thenStep(write)(structuredClone(lookOf(layer, 'idle')))}>
          Copy from idle
        </Button>
      )}
      <FillStackRows key={state} {...{ layer, fills, stack }} />
      <Caption>Strokes in this state</Caption>
      <StrokesPanel
        key={`strokes ${state}`}
        {...{ layer: inThisState, onTextChange, pushHistory }}
        onChange={(patch) => write({ strokes: getLayerStrokes({ ...inThisState, ...patch }) })}
      />
      <LabeledSlider
        label="Opacity in this state"
        min={0}
        max={100}
        unit="%"
        value={Math.round(opacity * 100)}
        onChange={(percent) => write({ opacity: percent / 100 })}
        onCommit={pushHistory}
      />
      {previewVoteReveal(layer, getState().layers) && (
        <Button size="small" variant="outlined" onClick={() => setRevealing(!isRevealing)}>
          {isRevealing ? 'Reset' : 'Simulate reveal'}
        </Button>
      )}
    </>
  )
}
