import Add from '@mui/icons-material/Add'
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import Switch from '@mui/material/Switch'
import Typography from '@mui/material/Typography'
import type { ReactNode } from 'react'
import type { OutputDestination } from '../../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import {
  ovcAddDestinationForRenderSource,
  ovcArmDestination,
  ovcDisarmDestination,
  ovcRemoveDestination,
} from '../../outputs/destinations.ts'
import { destinationStatusText } from '../../outputs/outputWords.ts'
import type { DestinationSeed } from '../../outputs/destinationKinds.ts'
import { seedOfDisplay, useDisplays } from './useDisplays.ts'
import { useDestinations } from './useRenderSourceRows.ts'

interface RowProps {
  name: string
  destination?: OutputDestination | undefined
  note?: string
  turnOn: () => Promise<unknown>
  canRemove?: boolean
}
function OutputRow({ name, destination, note = '', turnOn, canRemove = false }: RowProps) {
  const isOn = destination?.status === 'armed' || destination?.status === 'arming'
  const state = destination && destination.status !== 'not-armed' ? destinationStatusText(destination) : note
  const toggle = () => void (isOn && destination ? ovcDisarmDestination(destination.id) : turnOn())
  return (
    <Box component="li" sx={{ display: 'flex', alignItems: 'center', minHeight: 44, gap: 0.5 }}>
      <Box component="label" sx={{ flex: 1, minWidth: 0, display: 'flex', alignItems: 'center', cursor: 'pointer' }}>
        <Switch checked={isOn} onChange={toggle} slotProps={{ input: { 'aria-label': name } }} />
        <Box sx={{ minWidth: 0, ml: 1 }}>
          <Typography noWrap sx={{ fontSize: 14 }}>
            {name}
          </Typography>
          {state && (
            <Typography
              sx={{ fontSize: 12, color: destination?.status === 'error' ? 'error.light' : 'text.secondary' }}
            >
              {state}
            </Typography>
          )}
        </Box>
      </Box>
      {canRemove && destination && (
        <IconButton size="small" aria-label={`Remove ${name}`} onClick={() => ovcRemoveDestination(destination.id)}>
          <DeleteOutlined fontSize="small" />
        </IconButton>
      )}
    </Box>
  )
}

const Group = ({ title, children }: { title: string; children: ReactNode }) => (
  <Box component="section" aria-label={title}>
    <Typography component="h3" sx={{ fontSize: 12, fontWeight: 700, color: 'text.secondary' }}>
      {title}
    </Typography>
    <Box component="ul" sx={{ listStyle: 'none', m: 0, p: 0 }}>
      {children}
    </Box>
  </Box>
)

const add = (kind: 'popout' | 'native-display', seed?: DestinationSeed) => {
  const source = useEditorStore.getState().ovcWorkspace?.programRenderSourceId
  return source ? ovcAddDestinationForRenderSource(source, kind, seed) : Promise.resolve()
}

/** Where the program can be shown, each with its switch. */
export function OutputsList() {
  const displays = useDisplays()
  const destinations = useDestinations()
  const covering = destinations.filter(({ kind }) => kind === 'native-display')
  const windows = destinations.filter(({ kind }) => kind === 'popout')
  const free = displays?.filter(({ hasEditorWindow }) => !hasEditorWindow) ?? []
  const isFree = ({ opts }: OutputDestination) => free.some(({ id }) => id === opts['displayId'])
  const away = displays ? covering.filter((destination) => !isFree(destination)) : []
  return (
    <Box sx={{ display: 'grid', gap: 1.5 }}>
      <Group title="Displays">
        {free.map((display) => {
          const { id, label } = display
          const known = covering.find(({ opts }) => opts['displayId'] === id)
          const turnOn = () => (known ? ovcArmDestination(known.id) : add('native-display', seedOfDisplay(display)))
          return (
            <OutputRow
              key={id}
              name={known?.label ?? label}
              destination={known}
              note="Fills this display"
              turnOn={turnOn}
            />
          )
        })}
        {away.map((destination) => (
          <OutputRow
            key={destination.id}
            name={destination.label}
            destination={destination}
            note="Not connected"
            turnOn={() => ovcArmDestination(destination.id)}
            canRemove
          />
        ))}
        {displays && !free.length && !away.length && (
          <Typography component="li" sx={{ py: 1, fontSize: 13, color: 'text.secondary' }}>
            Connect a projector or a second screen, and it appears here.
          </Typography>
        )}
      </Group>
      <Group title="Windows">
        {windows.map((destination) => (
          <OutputRow
            key={destination.id}
            name={destination.label}
            destination={destination}
            note="Off"
            turnOn={() => ovcArmDestination(destination.id)}
            canRemove
          />
        ))}
        <Box component="li">
          <Button size="small" startIcon={<Add />} onClick={() => void add('popout')}>
            New window
          </Button>
        </Box>
      </Group>
    </Box>
  )
}
