import Box from '@mui/material/Box'
import { defaultLyricFlow, type LyricFlow } from '../../../content/pour/lyricRows.ts'
import { createFill } from '../../../fills/createFill.ts'
import type { Fill } from '../../../fills/fill.ts'
import type { SwatchRef } from '../../../fills/swatchRef.ts'
import { countSongChords } from '../../../renderer/text/textLayout.ts'
import { FontPicker } from '../../../services/fonts/FontPicker.tsx'
import { ColorRow } from '../../../ui/colors/ColorRow.tsx'
import { Caption, Hint, stackLook } from '../../../ui/fields/fieldLayout.tsx'
import { LabeledSlider } from '../../../ui/fields/LabeledSlider.tsx'
import { InspectorCheckbox } from '../../../ui/fields/InspectorCheckbox.tsx'
import { getLayerColor, getLayerColorRef, recolored } from '../layerPaint.ts'
import { thenStep, type SectionProps } from '../section.ts'
import { offeredWeight, WeightField } from './WeightField.tsx'

interface ChordDisplay {
  show?: boolean
  sizeScale?: number
  fontFamily?: string
  fontWeight?: number
  fills?: Fill[] | undefined
  colorRef?: SwatchRef | undefined
}

const usualSizeScale = 0.6

function ChordLook({ layer, onTextChange, pushHistory }: SectionProps) {
  const text = layer.text!
  const chords = text['chordDisplay'] as ChordDisplay
  const write = (change: ChordDisplay) => onTextChange({ chordDisplay: { ...chords, ...change, show: true } })
  const choose = thenStep(write)
  const family = chords.fontFamily ?? text.fontFamily
  const weight = offeredWeight(family, chords.fontWeight ?? text.fontWeight)
  const [first = createFill('color'), ...others] = chords.fills ?? []
  const own = chords.fills?.find(({ type, visible }) => type === 'color' && visible !== false)?.color
  return (
    <>
      <LabeledSlider
        label="Size"
        unit="%"
        min={20}
        max={150}
        step={5}
        defaultValue={usualSizeScale * 100}
        value={Math.round((chords.sizeScale ?? usualSizeScale) * 100)}
        onChange={(share) => write({ sizeScale: share / 100 })}
        onCommit={pushHistory}
      />
      <Caption>Font</Caption>
      <FontPicker
        value={family}
        onChange={(fontFamily) =>
          choose({
            fontFamily,
            ...(offeredWeight(fontFamily, weight) !== weight && { fontWeight: offeredWeight(fontFamily, weight) }),
          })
        }
      />
      <WeightField
        label="Chord weight"
        family={family}
        weight={weight}
        onChange={(fontWeight) => choose({ fontWeight })}
      />
      <ColorRow
        label="Chord color"
        hasEyedropper
        color={own ?? getLayerColor(layer) ?? '#ffffff'}
        colorRef={own ? chords.colorRef : getLayerColorRef(layer)}
        onChange={(color, colorRef) => write({ fills: [recolored(first, color), ...others], colorRef })}
        onChangeComplete={pushHistory}
        onSetNone={() => choose({ fills: undefined, colorRef: undefined })}
      />
    </>
  )
}

const flowSliders = [
  { key: 'dimOpacity', label: 'Upcoming opacity', min: 5, max: 100, step: 5, unit: '%', times: 100 },
  { key: 'anchor', label: 'Current slide from top', min: 0, max: 90, step: 1, unit: '%', times: 100 },
  { key: 'gap', label: 'Gap between slides', min: 0, max: 200, step: 2, unit: 'px', times: 1 },
] as const

function LyricFlowSection({ layer, onTextChange, pushHistory }: SectionProps) {
  const stored = layer.text!['lyricFlow'] as Partial<LyricFlow> | undefined
  const flow = { ...defaultLyricFlow, ...stored }
  const write = (change: Partial<LyricFlow>) => onTextChange({ lyricFlow: { ...flow, ...change } })
  return (
    <Box data-section-panel="text-lyric-flow" sx={stackLook}>
      <InspectorCheckbox
        label="Flow upcoming slides (teleprompter)"
        checked={Boolean(stored)}
        onChange={thenStep((isOn) => onTextChange({ lyricFlow: isOn ? flow : undefined }))}
      />
      {stored && (
        <>
          {flowSliders.map(({ key, times, ...slider }) => (
            <LabeledSlider
              key={key}
              {...slider}
              value={Math.round(flow[key] * times)}
              defaultValue={Math.round(defaultLyricFlow[key] * times)}
              onChange={(shown) => write({ [key]: shown / times })}
              onCommit={pushHistory}
            />
          ))}
          <InspectorCheckbox
            label="Section names"
            checked={flow.showGroupLabels}
            onChange={thenStep((showGroupLabels) => write({ showGroupLabels }))}
          />
          <Hint>The coming slides show on stage screens.</Hint>
        </>
      )}
    </Box>
  )
}

export default function ChordsSection(props: SectionProps) {
  const { layer, onTextChange } = props
  const chords = layer.text!['chordDisplay'] as ChordDisplay | undefined
  const isShown = chords?.show === true
  return (
    <>
      <InspectorCheckbox
        label="Show chords above lyrics"
        checked={isShown}
        onChange={thenStep((show) => onTextChange({ chordDisplay: show ? { ...chords, show } : undefined }))}
      />
      {isShown && !countSongChords(layer.text!['songLines']) && <Hint>These words have no chords.</Hint>}
      {isShown && <ChordLook {...props} />}
      {(isShown || Boolean(layer.text!['lyricFlow'])) && <LyricFlowSection {...props} />}
    </>
  )
}
