import ArrowDownward from '@mui/icons-material/ArrowDownward'
import ArrowUpward from '@mui/icons-material/ArrowUpward'
import PlayArrow from '@mui/icons-material/PlayArrow'
import Stop from '@mui/icons-material/Stop'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEffect, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { clicksOfLayer, slideBuildStepCount, stepOf } from '../../layers/buildSteps.ts'
import type { Layer } from '../../layers/layer.ts'
import { FieldButton } from '../../ui/fields/FieldButton.tsx'
import { Caption, Hint } from '../../ui/fields/fieldLayout.tsx'
import { SegmentedControl, segmentsOf } from '../../ui/fields/SegmentedControl.tsx'
import { SelectField } from '../../ui/fields/SelectField.tsx'
import { onKeys } from '../../ui/keys/keyRouter.ts'
import type { SectionProps } from '../properties/section.ts'
import { changeTargets, targetsOf } from './chosenTargets.ts'
import { nameLook } from './timeline/TimelineRowView.tsx'

const { getState } = useEditorStore
const clickEveryMs = 900

function PlayBuild({ clicks }: { clicks: number }) {
  const [isPlaying, setIsPlaying] = useState(false)
  useEffect(() => {
    if (!isPlaying) return undefined
    let step = 0
    const stop = () => setIsPlaying(false)
    const timer = setInterval(() => (++step > clicks ? stop() : getState().setPreviewBuildStep(step)), clickEveryMs)
    // A press on the button itself would stop it here and start it again by its click.
    const onPress = ({ target }: Event) => !(target as Element).closest('[data-play-build]') && stop()
    const stopKeys = onKeys('overlay', ({ key }) => {
      if (key === 'Escape') stop()
      return key === 'Escape'
    })
    window.addEventListener('pointerdown', onPress, true)
    getState().setPreviewBuildStep(0)
    return () => {
      clearInterval(timer)
      stopKeys()
      window.removeEventListener('pointerdown', onPress, true)
      getState().setPreviewBuildStep(null)
    }
  }, [isPlaying, clicks])
  return (
    <Button
      data-play-build
      size="small"
      variant="outlined"
      startIcon={isPlaying ? <Stop /> : <PlayArrow />}
      onClick={() => setIsPlaying(!isPlaying)}
    >
      {isPlaying ? 'Stop' : 'Play build'}
    </Button>
  )
}

const badgeLook = {
  minWidth: 20,
  px: 0.5,
  textAlign: 'center',
  borderRadius: 'var(--radius-sm)',
  bgcolor: 'var(--bg-surface)',
}

function BuildOrder({ layers, pushHistory }: { layers: readonly Layer[]; pushHistory: () => void }) {
  const rows = layers
    .flatMap((layer) => {
      const clicks = clicksOfLayer(layer)
      return clicks ? { layer, ...clicks } : []
    })
    .toSorted((one, other) => one.first - other.first)
  const swap = (at: number, other: number) => {
    const takes = (own: number, from: number) => ({
      id: rows[own]!.layer.id,
      changes: { buildStep: rows[from]!.first },
    })
    getState().updateLayers([takes(at, other), takes(other, at)])
    pushHistory()
  }
  return rows.map(({ layer, first, last }, at) => (
    <Box
      key={layer.id}
      role="group"
      aria-label={`Build of ${layer.name}`}
      sx={{ display: 'flex', alignItems: 'center', gap: 0.5, fontSize: 'var(--font-size-sm)' }}
    >
      <Box sx={badgeLook}>{first === last ? first : `${first}–${last}`}</Box>
      <Box sx={nameLook}>{layer.name || layer.type}</Box>
      <Hint>{first === rows[at - 1]?.first ? 'With previous' : 'On click'}</Hint>
      <FieldButton name="Move earlier" disabled={at === 0} onClick={() => swap(at, at - 1)}>
        <ArrowUpward />
      </FieldButton>
      <FieldButton name="Move later" disabled={at === rows.length - 1} onClick={() => swap(at, at + 1)}>
        <ArrowDownward />
      </FieldButton>
    </Box>
  ))
}

const reveals = segmentsOf({ all: 'All at once', line: 'One line per click' })

/** On which click the chosen layers appear. */
export default function BuildSection({ layer, pushHistory }: SectionProps) {
  const layers = useEditorStore((state) => state.layers)
  const reveal = useEditorStore((state) => {
    const targets = targetsOf(state, layer)
    if (!targets.some(({ text }) => text)) return null
    return targets.every(({ text }) => text?.revealBy === 'line') ? 'line' : 'all'
  })
  useEffect(() => {
    getState().setBuildPanelExpanded(true)
    return () => getState().setBuildPanelExpanded(false)
  }, [])
  const clicks = slideBuildStepCount(layers)
  const choose = (changesOf: (target: Layer) => Partial<Layer>) => {
    changeTargets(layer, changesOf)
    pushHistory()
  }
  const steps = Array.from(
    { length: clicks + 2 },
    (_, step) => [step, step ? `On click ${step}` : 'With the slide'] as const,
  )
  return (
    <>
      <SelectField
        label="Appears"
        value={stepOf(layer)}
        options={steps}
        onChange={(step) => choose(() => ({ buildStep: step || undefined }))}
      />
      {reveal && (
        <SegmentedControl
          label="Reveal"
          value={reveal}
          options={reveals}
          onChange={(by) =>
            choose(({ text }) => (text ? { text: { ...text, revealBy: by === 'line' ? by : undefined } } : {}))
          }
        />
      )}
      {clicks > 0 && (
        <>
          <Caption>Build order</Caption>
          <BuildOrder layers={layers} pushHistory={pushHistory} />
          <PlayBuild clicks={clicks} />
        </>
      )}
    </>
  )
}
