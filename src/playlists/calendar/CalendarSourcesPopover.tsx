import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import Popover from '@mui/material/Popover'
import Switch from '@mui/material/Switch'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState, type SubmitEvent } from 'react'
import { readCalendarAddress } from '../../../bridge/webAddresses.ts'
import { normalizeFeedAddress } from '../../services/calendar/icsFeed.ts'
import { isBuiltInSource, withSource, type CalendarSource } from '../../services/calendar/sources.ts'
import { usePlanningCenterConnection } from '../../services/planningCenter/usePlanningCenterConnection.ts'
import { IconAction } from '../parts.tsx'
import { Dot } from './EventMark.tsx'
import { GoogleConnection } from './GoogleConnection.tsx'
import type { SourcesChange } from './useCalendar.ts'
import { sourceOfCalendar, useGoogleCalendars } from './useGoogleCalendars.ts'

interface ListProps {
  sources: CalendarSource[]
  changeSources: SourcesChange
}
const without = (id: string) => (sources: CalendarSource[]) => sources.filter((source) => source.id !== id)

const Heading = ({ children }: { children: string }) => (
  <Typography variant="overline" component="h3" color="textSecondary" sx={{ mt: 1 }}>
    {children}
  </Typography>
)

function SourceRows({ sources, changeSources }: ListProps) {
  const pco = usePlanningCenterConnection()
  return sources.map((source) => {
    const { id, kind, label, ref, color, enabled } = source
    const show = (isShown: boolean) =>
      changeSources((all) => all.map((one) => (one.id === id ? { ...one, enabled: isShown } : one)))
    return (
      <Box key={id} sx={{ display: 'flex', alignItems: 'center', gap: 1, height: 32 }}>
        <Dot color={color} />
        <Typography noWrap title={ref || label} sx={{ flex: 1 }}>
          {label}
        </Typography>
        {!isBuiltInSource(source) && (
          <IconAction label={`Remove ${label}`} Icon={Close} onClick={() => changeSources(without(id))} />
        )}
        {kind.startsWith('pco') && pco.connected === false ? (
          <Button size="small" onClick={() => void pco.connect()}>
            Connect
          </Button>
        ) : (
          <Switch
            size="small"
            checked={enabled}
            onChange={(_event, isOn) => show(isOn)}
            slotProps={{ input: { 'aria-label': `Show ${label}` } }}
          />
        )}
      </Box>
    )
  })
}

function GoogleChoices({ sources, changeSources }: ListProps) {
  const google = useGoogleCalendars()
  return (
    <Box sx={{ display: 'grid', maxHeight: 170, overflowY: 'auto' }}>
      <GoogleConnection {...google} />
      {google.calendars?.map(sourceOfCalendar).map((source) => (
        <FormControlLabel
          key={source.id}
          label={source.label}
          checked={sources.some(({ id }) => id === source.id)}
          onChange={(_event, isOn) => changeSources(isOn ? (all) => withSource(all, source) : without(source.id))}
          control={<Checkbox size="small" sx={{ py: 0.5 }} />}
        />
      ))}
    </Box>
  )
}

function FeedForm({ changeSources }: ListProps) {
  const blank = { address: '', name: '', problem: '' }
  const [{ address, name, problem }, setForm] = useState(blank)
  const add = (event: SubmitEvent) => {
    event.preventDefault()
    const ref = normalizeFeedAddress(address)
    const read = readCalendarAddress(ref)
    if (typeof read === 'string') return setForm({ address, name, problem: read })
    changeSources((all) => withSource(all, { id: `ics:${ref}`, kind: 'ics', label: name.trim() || read.hostname, ref }))
    setForm(blank)
  }
  return (
    <Box component="form" onSubmit={add} sx={{ display: 'grid', gridTemplateColumns: '1fr auto', gap: 1 }}>
      <TextField
        placeholder="https://… or webcal://…"
        value={address}
        error={problem !== ''}
        helperText={problem}
        onChange={({ target }) => setForm({ ...blank, name, address: target.value })}
        slotProps={{ htmlInput: { 'aria-label': 'Calendar feed URL' } }}
        sx={{ gridColumn: 'span 2' }}
      />
      <TextField
        placeholder="Name (optional)"
        value={name}
        onChange={({ target }) => setForm({ address, problem, name: target.value })}
        slotProps={{ htmlInput: { 'aria-label': 'Calendar feed name' } }}
      />
      <Button type="submit" variant="outlined" disabled={!address.trim()}>
        Add
      </Button>
    </Box>
  )
}

export const CalendarSourcesPopover = ({
  anchor,
  onClose,
  ...list
}: ListProps & { anchor: HTMLElement; onClose: () => void }) => (
  <Popover
    open
    anchorEl={anchor}
    onClose={onClose}
    anchorOrigin={{ vertical: 'bottom', horizontal: 'right' }}
    transformOrigin={{ vertical: 'top', horizontal: 'right' }}
    slotProps={{
      paper: {
        role: 'dialog',
        'aria-label': 'Calendar sources',
        sx: { width: 330, p: 2, pt: 0.5, border: '1px solid var(--border-default)' },
      },
    }}
  >
    <Heading>Calendars</Heading>
    <SourceRows {...list} />
    <Heading>Google Calendar</Heading>
    <GoogleChoices {...list} />
    <Heading>Calendar feed</Heading>
    <FeedForm {...list} />
  </Popover>
)
