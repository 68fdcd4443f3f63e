import Refresh from '@mui/icons-material/Refresh'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useMemo, useState } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { componentFrame, componentOf, type ComponentDefinition } from '../../../layers/components.ts'
import type { Layer } from '../../../layers/layer.ts'
import {
  isRepeaterBakeStale,
  REPEATER_EDITOR_CAP,
  repeaterSettingsOf,
  type RepeaterBake,
} from '../../../layers/repeater.ts'
import { computeComponentTemplateHash } from '../../../layers/signatures.ts'
import { counted } from '../../../services/app/amountTexts.ts'
import { CommitTextField } from '../../../ui/fields/CommitTextField.tsx'
import { NumberField } from '../../../ui/fields/NumberField.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import type { PropertySection, SectionProps } from '../section.ts'
import { Hint } from '../SectionFrame.tsx'
import { bakeFrame, type BakeCount } from './bakeFrame.ts'

const queries = [
  ['featured', 'Featured'],
  ['newest', 'Newest'],
  ['trending', 'Trending'],
  ['hasMotion', 'With motion'],
  ['byTag', 'By tag'],
  ['all', 'All packs'],
] as const
const staleTip =
  'The card master changed since this row was baked. Re-bake refreshes it — a hand edit inside an unlocked card is lost; lock a card first (right-click → Lock) to keep it.'

function useFrameComponents(): ComponentDefinition[] {
  const swatches = useEditorStore((state) => state.swatches)
  return useMemo(
    () =>
      Object.values(swatches)
        .flatMap((swatch) => componentOf(swatch) ?? [])
        .filter(componentFrame)
        .toSorted((a, b) => a.name.localeCompare(b.name)),
    [swatches],
  )
}

function noteOf(baked: BakeCount | null): string {
  if (!baked) return `Live editor bake is capped at ${REPEATER_EDITOR_CAP} rows; Publish bakes the full query.`
  const locked = baked.locked ? `, ${baked.locked} locked left untouched` : ''
  return `${counted(baked.cards, 'card')} baked${locked} — capped at ${REPEATER_EDITOR_CAP} in the editor; Publish bakes the full query.`
}

function BakeButtons({ layer, component }: { layer: Layer; component: ComponentDefinition | undefined }) {
  const [isBaking, setIsBaking] = useState(false)
  const [baked, setBaked] = useState<BakeCount | null>(null)
  const hash = useMemo(() => component && computeComponentTemplateHash(component), [component])
  const bake = () => {
    setIsBaking(true)
    void bakeFrame(layer.id)
      .then((count) => count && setBaked(count))
      .finally(() => setIsBaking(false))
  }
  return (
    <>
      {hash && isRepeaterBakeStale(layer, hash) && (
        <Button
          size="small"
          variant="outlined"
          color="warning"
          startIcon={<Refresh />}
          title={staleTip}
          disabled={isBaking}
          onClick={bake}
        >
          Re-bake — card changed
        </Button>
      )}
      <Button
        size="small"
        variant="contained"
        disabled={isBaking || !repeaterSettingsOf(layer).componentSwatchId}
        onClick={bake}
      >
        {isBaking ? 'Baking…' : 'Bake'}
      </Button>
      <Hint>{noteOf(baked)}</Hint>
    </>
  )
}

function RepeaterSection({ layer, onChange, pushHistory }: SectionProps) {
  const components = useFrameComponents()
  const repeater = repeaterSettingsOf(layer)
  const { componentSwatchId, source, columns } = repeater
  const write = (patch: Partial<RepeaterBake>) =>
    onChange({ frame: { ...layer.frame!, repeater: { ...repeater, ...patch } } })
  const choose = (patch: Partial<RepeaterBake>) => {
    write(patch)
    pushHistory()
  }
  const number = (label: string, value: number, min: number, onNumber: (value: number) => void) => (
    <NumberField {...{ label, value, min }} onChange={onNumber} onCommit={pushHistory} />
  )
  return (
    <>
      <SelectField
        label="Component"
        placeholder={components.length ? 'Choose a component…' : 'No frame components saved yet'}
        value={componentSwatchId}
        options={components.map(({ id, name }) => [id, name] as const)}
        onChange={(id) => choose({ componentSwatchId: id })}
      />
      <SelectField
        label="Source"
        value={source.query}
        options={queries}
        onChange={(query) => choose({ source: { ...source, query } })}
      />
      {source.query === 'byTag' && (
        <CommitTextField
          label="Tag"
          placeholder="e.g. motion"
          value={source.tag ?? ''}
          onChange={(tag) => choose({ source: { ...source, tag } })}
        />
      )}
      <Box sx={{ display: 'grid', gridTemplateColumns: '1.25fr 1fr 1fr', gap: 0.5 }}>
        {number('Columns', columns, 1, (value) => write({ columns: Math.round(value) }))}
        {number('Gap', layer.frame?.gap ?? 0, 0, (gap) => onChange({ frame: { ...layer.frame!, gap } }))}
        {number('Limit', source.limit, 1, (value) => write({ source: { ...source, limit: Math.round(value) } }))}
      </Box>
      <BakeButtons layer={layer} component={components.find(({ id }) => id === componentSwatchId)} />
    </>
  )
}

export default {
  key: 'repeater',
  title: 'Repeater',
  order: 26,
  isFor: ({ type }) => type === 'frame',
  Section: RepeaterSection,
} satisfies PropertySection
