import Add from '@mui/icons-material/Add'
import ArrowDownward from '@mui/icons-material/ArrowDownward'
import ArrowUpward from '@mui/icons-material/ArrowUpward'
import Close from '@mui/icons-material/Close'
import DragIndicator from '@mui/icons-material/DragIndicator'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import { useRef, useState } from 'react'
import { NumberField } from '../../../../editor/inspector/index.ts'
import type { LayerTargets } from '../../../../hooks/editorStore/consoleRecords.ts'
import { contentFlagNames, withContentChange } from '../../outputs/contentFlags.ts'
import { contentFlagLabels, screenIntentLabel, screenIntents } from '../../outputs/outputWords.ts'
import type { ActionKind, ProviderBinding } from '../../ports.ts'
import { caption, ChoiceChip, IconAction, useChoiceMenu } from '../controls.tsx'
import { describeAction, kindOfAction, listActionKinds, newAction } from './actionKinds.ts'

const emptyAction: ProviderBinding = { providerId: '', actionId: '', options: {} }
const wishes = [
  [null, 'As it is'],
  [true, 'Show'],
  [false, 'Hide'],
] as const

function LayerTargetsField({ targets, onChange }: { targets: LayerTargets; onChange: (to: LayerTargets) => void }) {
  const screens = [
    ['all', 'All screens'],
    ...screenIntents.map((intent) => [intent, screenIntentLabel(intent)]),
  ] as const
  const cell = (target: string, screen: string, flag: (typeof contentFlagNames)[number]) => {
    const now = targets[target]?.[flag] ?? null
    const set = (wish: boolean | null) =>
      onChange({ ...targets, [target]: withContentChange(targets[target] ?? {}, { [flag]: wish }) })
    return (
      <ChoiceChip
        key={flag}
        name={`${contentFlagLabels[flag]} on ${screen}`}
        label={wishes.find(([wish]) => wish === now)![1]}
        entries={() => wishes.map(([wish, label]) => ({ label, isOn: wish === now, act: () => set(wish) }))}
      />
    )
  }
  return (
    <Box
      sx={{ ...caption, display: 'grid', gridTemplateColumns: 'auto repeat(3, 96px)', gap: 0.75, alignItems: 'center' }}
    >
      <span />
      {contentFlagNames.map((flag) => (
        <span key={flag}>{contentFlagLabels[flag]}</span>
      ))}
      {screens.map(([target, screen]) => [
        <span key={target}>{screen}</span>,
        ...contentFlagNames.map((flag) => cell(target!, screen!, flag)),
      ])}
    </Box>
  )
}

function OptionField(props: {
  option: ActionKind['options'][number]
  value: unknown
  onChange: (to: unknown) => void
}) {
  const {
    option: { label, choices },
    value,
    onChange,
  } = props
  if (!choices)
    return (
      <Box sx={{ width: 170 }}>
        <NumberField label={label} value={Number(value) || 0} min={0} step={100} onChange={onChange} />
      </Box>
    )
  return (
    <ChoiceChip
      name={label}
      label={choices.find((choice) => choice.value === value)?.label ?? `Choose ${label.toLowerCase()}…`}
      entries={() => [
        label,
        ...choices.map((one) => ({ label: one.label, isOn: one.value === value, act: () => onChange(one.value) })),
      ]}
    />
  )
}

interface RowProps {
  action: ProviderBinding
  index: number
  count: number
  onChange: (action: ProviderBinding) => void
  onRemove: () => void
  onMove: (to: number) => void
  onDragStart: () => void
}
function ActionBindingRow({ action, index, count, onChange, onRemove, onMove, onDragStart }: RowProps) {
  const [open, menu] = useChoiceMenu(() =>
    listActionKinds().map((kind) => ({ label: describeAction(newAction(kind)), act: () => onChange(newAction(kind)) })),
  )
  const set = (name: string) => (value: unknown) =>
    onChange({ ...action, options: { ...action.options, [name]: value } })
  return (
    <>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5 }}>
        {count > 1 && (
          <Box
            role="img"
            aria-label="Reorder action"
            draggable
            onDragStart={onDragStart}
            sx={{ display: 'flex', cursor: 'grab' }}
          >
            <DragIndicator fontSize="small" color="disabled" />
          </Box>
        )}
        <Button color="inherit" aria-haspopup="menu" onClick={open} sx={{ flex: 1, justifyContent: 'start' }}>
          {describeAction(action)}
        </Button>
        {menu}
        <IconAction label="Move action up" Icon={ArrowUpward} disabled={!index} onClick={() => onMove(index - 1)} />
        <IconAction
          label="Move action down"
          Icon={ArrowDownward}
          disabled={index === count - 1}
          onClick={() => onMove(index + 1)}
        />
        <IconAction
          label={count > 1 ? 'Remove action' : 'Clear action'}
          Icon={Close}
          disabled={count < 2 && !action.actionId}
          onClick={onRemove}
        />
      </Box>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, px: 1, '&:not(:empty)': { py: 0.75 } }}>
        {action.actionId === 'layers' && (
          <LayerTargetsField targets={(action.options['targets'] ?? {}) as LayerTargets} onChange={set('targets')} />
        )}
        {kindOfAction(action)?.options.map((option) => (
          <OptionField key={option.id} option={option} value={action.options[option.id]} onChange={set(option.id)} />
        ))}
      </Box>
    </>
  )
}

interface Props {
  slideName: string
  actions: ProviderBinding[]
  onSave: (actions: ProviderBinding[]) => unknown
  onClose: () => void
}
let rowCount = 0
const rowOf = (action: ProviderBinding) => ({ key: ++rowCount, action })

/** What runs when a slide goes on air. */
export function SlideActionsDialog({ slideName, actions, onSave, onClose }: Props) {
  const [rows, setRows] = useState(() => (actions.length ? actions : [emptyAction]).map(rowOf))
  const dragged = useRef<number | null>(null)
  const move = (from: number, to: number) => setRows(rows.toSpliced(from, 1).toSpliced(to, 0, rows[from]!))
  const dragTo = (index: number) => {
    if (dragged.current === null || dragged.current === index) return
    move(dragged.current, index)
    dragged.current = index
  }
  const save = () => {
    onSave(rows.map(({ action }) => action).filter(({ providerId, actionId }) => providerId && actionId))
    onClose()
  }
  return (
    <Dialog open onClose={onClose} maxWidth="sm" fullWidth aria-labelledby="slide-actions-title">
      <DialogTitle id="slide-actions-title">{slideName ? `Actions — ${slideName}` : 'Slide Actions'}</DialogTitle>
      <DialogContent onDragEnd={() => (dragged.current = null)} onDragOver={(event) => event.preventDefault()}>
        <Box sx={{ ...caption, mb: 1.5 }}>They run in this order each time the slide goes on air.</Box>
        {rows.map(({ key, action }, index) => (
          <Box
            key={key}
            onDragOver={() => dragTo(index)}
            sx={{ p: 0.5, mb: 1, border: '1px solid var(--border-default)', borderRadius: 'var(--radius-md)' }}
          >
            <ActionBindingRow
              action={action}
              index={index}
              count={rows.length}
              onChange={(changed) => setRows(rows.with(index, { key, action: changed }))}
              onRemove={() => setRows(rows.length > 1 ? rows.toSpliced(index, 1) : [rowOf(emptyAction)])}
              onMove={(to) => move(index, to)}
              onDragStart={() => (dragged.current = index)}
            />
          </Box>
        ))}
        <Button startIcon={<Add />} onClick={() => setRows([...rows, rowOf(emptyAction)])}>
          Add action
        </Button>
      </DialogContent>
      <DialogActions>
        <Button color="inherit" onClick={onClose}>
          Cancel
        </Button>
        <Button variant="contained" onClick={save}>
          Save
        </Button>
      </DialogActions>
    </Dialog>
  )
}
