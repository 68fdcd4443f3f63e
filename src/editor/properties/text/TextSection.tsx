import WarningAmberIcon from '@mui/icons-material/WarningAmber'
import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import { createFill } from '../../../fills/createFill.ts'
import type { Fill, FillScope } from '../../../fills/fill.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { getTextBoxGeometry, isTextLayer, layoutFields, type TextLayer } from '../../../renderer/text/textLayout.ts'
import type { ListAndCase } from '../../../text/listsAndCase.ts'
import { ColorRow } from '../../../ui/colors/ColorRow.tsx'
import { Caption, Disclosure, Pair, stackLook } from '../../../ui/fields/fieldLayout.tsx'
import { NumberField } from '../../../ui/fields/NumberField.tsx'
import { SegmentedControl, segmentsOf } from '../../../ui/fields/SegmentedControl.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import { InspectorCheckbox } from '../../../ui/fields/InspectorCheckbox.tsx'
import { useOversetOf } from '../../canvas/overlays/LayerBadges.tsx'
import { applyTextStyle } from '../applyTextStyle.ts'
import { isBehindLetters, recolored } from '../layerPaint.ts'
import { TextSource } from '../live/TextSource.tsx'
import { thenStep, type SectionProps } from '../section.ts'
import { BoxStrokes } from './BoxStrokes.tsx'
import { WeightField } from './WeightField.tsx'

const optionsOf = (labels: Record<string, string>) => Object.entries(labels)
const cases = optionsOf({ none: 'As typed', upper: 'UPPER', lower: 'lower', title: 'Title Case' })
const sizings = optionsOf({ fixed: 'Fixed size', 'auto-height': 'Grows down', 'auto-width': 'Grows sideways' })
const fits = optionsOf({
  'fit-box': 'Keep their size',
  'scale-down': 'Shrink to fit',
  'scale-up': 'Grow to fill',
  fill: 'Shrink or grow',
})
const lists = optionsOf({ none: 'None', bullet: 'Bullets', number: 'Numbers' })
const heights = segmentsOf({ top: 'Top', middle: 'Middle', bottom: 'Bottom', justify: 'Even' })
const sides = { top: 'Top', bottom: 'Bottom', left: 'Left', right: 'Right' } as const

function OversetBadge({ layer }: { layer: TextLayer }) {
  const { isOverset, oversetLines, oversetChars } = useOversetOf()(layer)
  if (!isOverset) return null
  const counted = (count: number, noun: string) => (count > 0 ? `${count} ${noun}${count === 1 ? '' : 's'}` : [])
  const parts = [counted(oversetLines, 'line'), counted(oversetChars, 'char')].flat().join(' · ') || 'overflowing'
  return (
    <Chip
      size="small"
      icon={<WarningAmberIcon color="inherit" />}
      label={`${parts} overset`}
      title={`Text overflows the box (${parts})`}
      sx={{ justifySelf: 'start', color: 'error.light', bgcolor: 'rgba(244, 67, 54, 0.14)' }}
    />
  )
}

function Letters({ layer, onTextChange, pushHistory }: SectionProps) {
  const text = layer.text!
  const selected = useEditorStore(({ textSelection: one }) =>
    one && one.startIndex !== one.endIndex ? one.formatting.fontWeight : undefined,
  )
  const choose = thenStep(onTextChange)
  return (
    <>
      <WeightField
        label="Weight"
        family={text.fontFamily}
        weight={selected ?? text.fontWeight}
        onChange={thenStep((fontWeight) => applyTextStyle(layer.id, { fontWeight }))}
      />
      <Pair>
        <NumberField
          label="Line height"
          shortLabel="Lines"
          value={text.lineHeight ?? 1.2}
          min={0.5}
          max={5}
          step={0.05}
          decimals={2}
          onChange={(lineHeight) => onTextChange({ lineHeight })}
          onCommit={pushHistory}
        />
        <NumberField
          label="Letter spacing"
          shortLabel="Letters"
          value={text.letterSpacing ?? 0}
          min={-100}
          max={500}
          decimals={1}
          onChange={(letterSpacing) => onTextChange({ letterSpacing })}
          onCommit={pushHistory}
        />
      </Pair>
      <SegmentedControl
        label="Vertical alignment"
        value={text.verticalAlign ?? 'top'}
        options={heights}
        onChange={(verticalAlign) => choose({ verticalAlign })}
      />
    </>
  )
}

function Paragraphs({ layer, onChange, onTextChange, pushHistory }: SectionProps) {
  const text = layer.text!
  const { listStyle } = layoutFields(text)
  const emPx = text.fontSize || 24
  const choose = thenStep(onTextChange)
  return (
    <Disclosure title="Case, lists and language">
      <SelectField
        label="Case"
        value={(text as ListAndCase).textCase ?? 'none'}
        options={cases}
        onChange={(textCase) => choose({ textCase })}
      />
      <SelectField
        label="List"
        value={listStyle?.enabled ? (listStyle.type === 'number' ? 'number' : 'bullet') : 'none'}
        options={lists}
        onChange={(type) => choose({ listStyle: type === 'none' ? undefined : { ...listStyle, enabled: true, type } })}
      />
      <NumberField
        label="Paragraph spacing"
        value={(text.paragraphSpacing ?? 0) * emPx}
        min={0}
        endAdornment="px"
        onChange={(px) => onTextChange({ paragraphSpacing: px / emPx })}
        onCommit={pushHistory}
      />
      <InspectorCheckbox
        label="Never translate"
        checked={layer.excludeFromTranslation ?? false}
        onChange={thenStep((excludeFromTranslation) => onChange({ excludeFromTranslation }))}
      />
    </Disclosure>
  )
}

function Ground({ layer, onTextChange, pushHistory }: SectionProps) {
  const text = layer.text!
  const fills = text.fills ?? []
  const ground = fills.find(isBehindLetters)
  const write = (next: Fill | null) => {
    if (!ground)
      return onTextChange({ fills: [next!, ...(fills.length ? fills : [createFill('color', { color: '#ffffff' })])] })
    onTextChange({ fills: fills.flatMap((fill) => (fill === ground ? (next ?? []) : fill)) })
  }
  const begun = (): Fill => ({ ...createFill('color', { color: '#000000' }), opacity: 0.6, scope: 'box' })
  return (
    <>
      <SelectField
        label="Background"
        value={ground?.scope ?? 'glyph'}
        options={[
          ['glyph', 'None'],
          ['box', 'Whole box'],
          ['content', 'Around the words'],
          ['lines', 'Each line'],
        ]}
        placeholder="Other"
        onChange={thenStep((scope: FillScope) => write(scope === 'glyph' ? null : { ...(ground ?? begun()), scope }))}
      />
      {ground?.type === 'color' && (
        <ColorRow
          label="Box color"
          color={ground.color ?? '#000000'}
          colorRef={ground.colorRef}
          onChange={(color, colorRef) => write(recolored(ground, color, colorRef))}
          onChangeComplete={pushHistory}
        />
      )}
      {ground && (
        <Pair>
          <NumberField
            label="Box opacity"
            shortLabel="Opacity"
            endAdornment="%"
            min={0}
            max={100}
            value={(ground.opacity ?? 1) * 100}
            onChange={(share) => write({ ...ground, opacity: share / 100 })}
            onCommit={pushHistory}
          />
          <NumberField
            label="Box corners"
            shortLabel="Corners"
            min={0}
            value={text.backgroundCornerRadius ?? 0}
            onChange={(backgroundCornerRadius) => onTextChange({ backgroundCornerRadius })}
            onCommit={pushHistory}
          />
        </Pair>
      )}
    </>
  )
}

function TextBox(props: SectionProps) {
  const { layer, onTextChange, pushHistory } = props
  const { resize = 'fixed', textFit = 'fit-box' } = layer.text!
  const { inset } = getTextBoxGeometry(layer)
  const choose = thenStep(onTextChange)
  return (
    <Disclosure title="Box and background">
      <SelectField
        label="Box"
        value={resize}
        options={sizings}
        onChange={(next) => choose({ resize: next as typeof resize, ...(next !== 'fixed' && { textFit: 'fit-box' }) })}
      />
      {resize === 'fixed' && (
        <SelectField
          label="Words"
          value={textFit}
          options={fits}

          onChange={(next) => choose({ textFit: next })}
        />
      )}
      <Caption>Inset</Caption>
      <Pair>
        {(Object.keys(sides) as (keyof typeof sides)[]).map((side) => (
          <NumberField
            key={side}
            label={`Inset ${side}`}
            shortLabel={sides[side]}
            min={0}
            value={inset[side]}
            onChange={(px) => onTextChange({ inset: { ...inset, [side]: px } })}
            onCommit={pushHistory}
          />
        ))}
      </Pair>
      <Ground {...props} />
      <BoxStrokes {...props} />
    </Disclosure>
  )
}

export default function TextSection(props: SectionProps) {
  return (
    // What is chosen here is meant for the words that are being typed.
    <Box data-toolbar="floating" sx={stackLook}>
      {isTextLayer(props.layer) && <OversetBadge layer={props.layer} />}
      <TextSource {...props} />
      <Letters {...props} />
      <TextBox {...props} />
      <Paragraphs {...props} />
    </Box>
  )
}
