import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import {
  normalizeGameSettings,
  normalizeItem,
  type GameField,
  type GameSettings,
  type RecordListField,
  type SimpleField,
  type TextListField,
} from '../../content/games/gameSettings.ts'
import { CommitTextField } from './CommitTextField.tsx'
import { NumberField } from './NumberField.tsx'
import { SegmentedControl } from './SegmentedControl.tsx'
import { SelectField } from './SelectField.tsx'
import { InspectorCheckbox } from './InspectorCheckbox.tsx'

interface Editing<Field> {
  field: Field
  value: unknown
  onChange: (value: unknown) => void
}
const column = { display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 1 } as const
const quiet = { fontSize: 'var(--font-size-sm)', color: 'text.secondary' } as const
const MOST_SEGMENTS = 4

function GameFieldEditor({ field, value, onChange }: Editing<SimpleField>) {
  const named = { label: field.label, onChange }
  if (field.kind === 'text')
    return <CommitTextField {...named} liveWrite value={value as string} placeholder={field.placeholder ?? ''} />
  if (field.kind === 'number')
    return (
      <NumberField
        {...named}
        clamps
        value={value as number}
        min={field.min}
        max={field.max}
        endAdornment={field.unit}
      />
    )
  if (field.kind === 'duration')
    return (
      <NumberField {...named} clamps value={value as number} min={field.minSec} max={field.maxSec} endAdornment="s" />
    )
  if (field.kind === 'toggle')
    return (
      <div>
        <InspectorCheckbox {...named} checked={value === true} />
        <Box sx={quiet}>{field.help}</Box>
      </div>
    )
  if (field.options.length > MOST_SEGMENTS)
    return (
      <SelectField {...named} value={value as string} options={field.options.map((one) => [one.value, one.label])} />
    )
  return (
    <Box sx={{ ...column, ...quiet, gap: 0.5 }}>
      {field.label}
      <SegmentedControl {...named} value={value as string} options={field.options} />
    </Box>
  )
}

/** `room`: what the list's total leaves for this item's number. */
function ItemEditor({
  field,
  value,
  onChange,
  at,
  room,
}: Editing<TextListField | RecordListField> & { at: number; room: number }) {
  const item = value as GameSettings
  const put = (key: string) => (part: unknown) => onChange({ ...item, [key]: part })
  if (field.kind === 'record-list')
    return field.item.map((sub) => (
      <GameFieldEditor key={sub.key} field={sub} value={item[sub.key]} onChange={put(sub.key)} />
    ))
  const { count, placeholders } = field
  const label = `Option ${at + 1}`
  const text = { label, showsLabel: false, liveWrite: true, placeholder: placeholders?.[at] ?? label }
  if (!count) return <CommitTextField {...text} value={value as string} onChange={onChange} />
  const amount = item[count.key] as number
  return (
    <>
      <CommitTextField {...text} value={item['label'] as string} onChange={put('label')} />
      <NumberField
        label={count.label}
        clamps
        value={amount}
        min={count.min}
        max={Math.min(count.max, amount + room)}
        onChange={put(count.key)}
      />
    </>
  )
}

function ListEditor({ field, value, onChange }: Editing<TextListField | RecordListField>) {
  const items = value as unknown[]
  const count = field.kind === 'text-list' ? field.count : undefined
  const total = count ? items.reduce<number>((sum, item) => sum + Number((item as GameSettings)[count.key]), 0) : 0
  const room = Math.max(0, (count?.maxTotal ?? Infinity) - total)
  return (
    <Box sx={{ ...column, gap: 0.5 }}>
      <Box sx={{ ...quiet, display: 'flex', justifyContent: 'space-between' }}>
        {field.label}
        {count?.maxTotal && <span>{`${total} / ${count.maxTotal} ${count.label.toLowerCase()}`}</span>}
      </Box>
      {items.map((item, at) => (
        <Box
          key={at}
          sx={{
            display: 'flex',
            gap: 0.5,
            '& > :not(button)': { flex: 1, minWidth: 0 },
            '& > :first-of-type:not(button)': { flex: 2 },
          }}
        >
          <ItemEditor
            field={field}
            at={at}
            room={room}
            value={item}
            onChange={(changed) => onChange(items.with(at, changed))}
          />
          {items.length > field.minItems && (
            <IconButton
              size="small"
              aria-label={field.kind === 'text-list' ? `Remove option ${at + 1}` : `Remove item ${at + 1}`}
              onClick={() => onChange(items.toSpliced(at, 1))}
            >
              <Close sx={{ fontSize: 16 }} />
            </IconButton>
          )}
        </Box>
      ))}
      {items.length < field.maxItems && room > 0 && (
        <Button
          size="small"
          variant="outlined"
          sx={{ justifySelf: 'start' }}
          onClick={() => onChange([...items, normalizeItem(field)])}
        >
          Add
        </Button>
      )}
    </Box>
  )
}

interface Props {
  fields: readonly GameField[]
  values: unknown
  /** All of them, and all valid. */
  onChange: (values: GameSettings) => void
  /** With each field's key behind it. */
  testIdPrefix?: string
}
/** The settings of a crowd game, in quick create and in the console. */
export function GameFieldsEditor({ fields, values: given, onChange, testIdPrefix }: Props) {
  const values = normalizeGameSettings(fields, given)
  const shown = fields.filter(({ needs }) => !needs || values[needs])
  return (
    <Box sx={column}>
      {!shown.length && <Box sx={quiet}>Nothing to set up. It's ready to play.</Box>}
      {shown.map((field) => {
        const change = (value: unknown) => onChange(normalizeGameSettings(fields, { ...values, [field.key]: value }))
        const editing = { value: values[field.key], onChange: change }
        return (
          <Box key={field.key} data-testid={testIdPrefix && `${testIdPrefix}-${field.key}`} sx={column}>
            {'maxItems' in field ? (
              <ListEditor field={field} {...editing} />
            ) : (
              <GameFieldEditor field={field} {...editing} />
            )}
          </Box>
        )
      })}
    </Box>
  )
}
