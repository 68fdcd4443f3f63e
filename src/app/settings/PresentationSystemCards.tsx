import LinkOff from '@mui/icons-material/LinkOff'
import Refresh from '@mui/icons-material/Refresh'
import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import FormControlLabel from '@mui/material/FormControlLabel'
import IconButton from '@mui/material/IconButton'
import Switch from '@mui/material/Switch'
import TextField from '@mui/material/TextField'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useEffect, useState, type FormEvent, type ReactNode } from 'react'
import { useShallow } from 'zustand/react/shallow'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { ConnectionCard, type ConnectionStatus } from './ConnectionCard.tsx'

const { getState } = useEditorStore

/** What a card shows of the store. */
interface Shown {
  status: ConnectionStatus
  statusLabel: string | null
  meta: string | null
  host: string
  port: number
  autoConnect: boolean
  findLabel: string
  isBusy: boolean
  isScanning: boolean
}
interface Program {
  name: string
  description: string
  notFound: string
  switchLabel: string
  read: (state: EditorState) => Shown
  find: () => unknown
  connect: (host: string, port: number) => unknown
  disconnect: () => unknown
  setAutoConnect: (isOn: boolean) => void
}

function readProPresenter(state: EditorState): Shown {
  const { ppHost: host, ppPort: port, ppLibraryPath, ppScanning, ppScanPort } = state
  const isQuiet = state.ppSilentSearch && state.ppStatus !== 'connected'
  const status = isQuiet ? 'disconnected' : state.ppStatus
  const isScanning = ppScanning && !isQuiet
  const labels = {
    connected: state.ppVersion,
    disconnected: null,
    error: 'Not found',
    reconnecting: isScanning ? `Reconnecting… (port ${ppScanPort ?? '…'})` : 'Reconnecting…',
    connecting: isScanning ? `Scanning port ${ppScanPort ?? port}` : 'Connecting…',
  }
  return {
    status: status === 'reconnecting' ? 'connecting' : status,
    statusLabel: labels[status],
    meta: `${host}:${port}${ppLibraryPath ? ` · ${ppLibraryPath}` : ''}`,
    host,
    port,
    autoConnect: state.ppAutoConnect,
    findLabel: isScanning ? 'Scanning…' : status === 'reconnecting' ? 'Reconnecting…' : 'Find',
    isBusy: isScanning || status === 'connecting' || status === 'reconnecting',
    isScanning,
  }
}

const proPresenter: Program = {
  name: 'ProPresenter',
  description: 'Send slides and control ProPresenter',
  notFound: "ProPresenter not found. Make sure it's open and Network is enabled in PP Preferences.",
  switchLabel: 'Auto-scan on launch',
  read: readProPresenter,
  find: () => getState().discoverAndConnect(),
  connect(host, port) {
    getState().setPPHost(host)
    getState().setPPPort(port)
    return getState().connectToProPresenter()
  },
  disconnect: () => getState().disconnectFromProPresenter(),
  setAutoConnect: (isOn) => getState().setPPAutoConnect(isOn),
}

const freeShow: Program = {
  name: 'FreeShow',
  description: 'Send slides to FreeShow',
  notFound: 'FreeShow not found. Enable the REST API in FreeShow > Settings > Connections.',
  switchLabel: 'Auto-connect on launch',
  read: ({ fsStatus: status, fsHost: host, fsPort: port, fsVersion, fsAutoConnect }) => ({
    status,
    statusLabel: { connected: fsVersion, error: 'Not found', connecting: 'Connecting…', disconnected: null }[status],
    meta: `${host}:${port}`,
    host,
    port,
    autoConnect: fsAutoConnect,
    findLabel: status === 'connecting' ? 'Scanning…' : 'Find',
    isBusy: status === 'connecting',
    isScanning: false,
  }),
  find: () => getState().discoverAndConnectFreeShow(),
  connect(host, port) {
    getState().setFSHost(host)
    getState().setFSPort(port)
    return getState().connectToFreeShow()
  },
  disconnect: () => getState().disconnectFromFreeShow(),
  setAutoConnect: (isOn) => getState().setFSAutoConnect(isOn),
}

const spinner = <CircularProgress size={14} color="inherit" aria-hidden />

/** What was typed counts until the stored text changes. */
function useTextOver(stored: string) {
  const [typed, setTyped] = useState({ over: stored, text: stored })
  return [typed.over === stored ? typed.text : stored, (text: string) => setTyped({ over: stored, text })] as const
}

function AddressForm({ program, shown }: { program: Program; shown: Shown }) {
  const [host, setHost] = useTextOver(shown.host)
  const [port, setPort] = useTextOver(String(shown.port))
  const connect = (event: FormEvent) => {
    event.preventDefault()
    program.connect(host, Number.parseInt(port, 10) || shown.port)
  }
  const named = (field: string) => ({ 'aria-label': `${program.name} ${field}` })
  return (
    <Box component="form" onSubmit={connect} sx={{ display: 'grid', gridTemplateColumns: '1fr 96px auto', gap: 1 }}>
      <TextField
        size="small"
        label="Host"
        value={host}
        onChange={({ target }) => setHost(target.value)}
        slotProps={{ htmlInput: named('host') }}
      />
      <TextField
        size="small"
        label="Port"
        value={port}
        onChange={({ target }) => setPort(target.value)}
        slotProps={{ htmlInput: { ...named('port'), inputMode: 'numeric' } }}
      />
      <Button
        type="submit"
        variant="outlined"
        aria-label={`Connect ${program.name}`}
        disabled={shown.isBusy}
        startIcon={shown.isBusy && !shown.isScanning && spinner}
      >
        Connect
      </Button>
    </Box>
  )
}

const Body = ({ program, shown }: { program: Program; shown: Shown }) => (
  <Box sx={{ display: 'grid', gap: 1.25 }}>
    {shown.status === 'error' && (
      <Typography role="alert" variant="body2" sx={{ color: 'error.main' }}>
        {program.notFound}
      </Typography>
    )}
    <Typography variant="body2" sx={{ color: 'text.secondary' }}>
      Manual host / port
    </Typography>
    <AddressForm program={program} shown={shown} />
    <FormControlLabel
      label={program.switchLabel}
      control={<Switch checked={shown.autoConnect} onChange={(_event, isOn) => program.setAutoConnect(isOn)} />}
      sx={{ m: 0, gap: 1 }}
    />
  </Box>
)

const IconAction = (props: { title: string; name: string; onClick: () => unknown; children: ReactNode }) => (
  <Tooltip title={props.title}>
    <IconButton size="small" aria-label={`${props.title} ${props.name}`} onClick={props.onClick}>
      {props.children}
    </IconButton>
  </Tooltip>
)

function ProgramCard({ program, badge }: { program: Program; badge: string | undefined }) {
  const { name, description, find } = program
  const shown = useEditorStore(useShallow(program.read))
  const { status, statusLabel } = shown
  const [isOpen, setOpen] = useState(false)
  const [seenStatus, setSeenStatus] = useState<ConnectionStatus>('disconnected')
  if (status !== seenStatus) {
    setSeenStatus(status)
    // After a failure too: the body says what to do about it.
    if (status === 'connected' || status === 'error') setOpen(true)
  }
  const isConnected = status === 'connected'
  const body = { content: <Body program={program} shown={shown} />, isOpen, onToggleExpand: () => setOpen(!isOpen) }
  return (
    <ConnectionCard
      icon={<SlideshowOutlined />}
      {...{ name, description, status, statusLabel, badge, body }}
      meta={isConnected && shown.meta}
    >
      {isConnected ? (
        <>
          <IconAction title="Re-scan" name={name} onClick={find}>
            <Refresh fontSize="small" />
          </IconAction>
          <IconAction title="Disconnect" name={name} onClick={program.disconnect}>
            <LinkOff fontSize="small" />
          </IconAction>
        </>
      ) : (
        <Button
          variant="outlined"
          aria-label={`Find ${name}`}
          disabled={shown.isBusy}
          startIcon={shown.isScanning && spinner}
          onClick={find}
        >
          {shown.findLabel}
        </Button>
      )}
    </ConnectionCard>
  )
}

export function ProPresenterCard() {
  const [isInstalled, setInstalled] = useState(false)
  useEffect(() => void globalThis.desktopAPI?.proPresenter?.checkInstalled().then(setInstalled, () => {}), [])
  return <ProgramCard program={proPresenter} badge={isInstalled ? 'Installed' : undefined} />
}

export const FreeShowCard = () => <ProgramCard program={freeShow} badge="Free" />
