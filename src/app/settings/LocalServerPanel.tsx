import Check from '@mui/icons-material/Check'
import ContentCopy from '@mui/icons-material/ContentCopy'
import LockOutlined from '@mui/icons-material/LockOutlined'
import PodcastsOutlined from '@mui/icons-material/PodcastsOutlined'
import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import IconButton from '@mui/material/IconButton'
import Switch from '@mui/material/Switch'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import type { LocalServerStatus } from '../../../bridge/areas/media.ts'
import { copyTextToClipboard } from '../../services/app/copyText.ts'
import {
  controlExample,
  localServer,
  localServerWords,
  rememberControlApi,
  renderExample,
  type ServerName,
} from './localServers.ts'
import { Card, Intro, Row } from './parts.tsx'

const copiedForMs = 1500

function useServer(name: ServerName) {
  const [status, setStatus] = useState<LocalServerStatus | null>(null)
  const [isBusy, setBusy] = useState(false)
  const [problem, setProblem] = useState('')
  useEffect(() => {
    localServer(name)
      ?.status()
      .then(setStatus, () => {})
  }, [name])
  const turn = async (isOn: boolean) => {
    setBusy(true)
    setProblem('')
    try {
      const server = localServer(name)!
      setStatus(await (isOn ? server.start() : server.stop()))
      if (name === 'controlApi') rememberControlApi(isOn)
    } catch (error) {
      setProblem(error instanceof Error ? error.message : String(error))
    }
    setBusy(false)
  }
  return { status, isBusy, problem, turn }
}

function TryIt({ name, status }: { name: ServerName; status: LocalServerStatus }) {
  const [isCopied, setCopied] = useState(false)
  const example = (name === 'renderApi' ? renderExample : controlExample)(status)
  const copy = async () => {
    if (!(await copyTextToClipboard(example))) return
    setCopied(true)
    setTimeout(() => setCopied(false), copiedForMs)
  }
  return (
    <Box sx={{ mt: 2.5 }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5 }}>
        <Typography variant="subtitle1" component="h4">
          Try it
        </Typography>
        <Tooltip title={isCopied ? 'Copied' : 'Copy command'}>
          <IconButton size="small" aria-label="Copy command" onClick={() => void copy()}>
            {isCopied ? <Check sx={{ fontSize: 16 }} /> : <ContentCopy sx={{ fontSize: 16 }} />}
          </IconButton>
        </Tooltip>
      </Box>
      <Box
        component="pre"
        sx={{ my: 1, p: 1.5, overflowX: 'auto', fontSize: 12, bgcolor: 'var(--bg-default)', borderRadius: 1 }}
      >
        {example}
      </Box>
      <Typography variant="body2" sx={{ color: 'text.secondary' }}>
        {name === 'renderApi' ? (
          <>
            Ask a file what it can fill in with <code>GET /v1/fields?file=…</code>.
          </>
        ) : (
          <>
            <code>/control/arm</code> and <code>/control/disarm</code> take a <code>destinationId</code>.
          </>
        )}
      </Typography>
    </Box>
  )
}

function LocalServerPanel({ name }: { name: ServerName }) {
  const { status, isBusy, problem, turn } = useServer(name)
  const words = localServerWords[name]
  const isOn = status?.running ?? false
  if (!localServer(name)) return <Intro>{words.needsHost}</Intro>
  return (
    <>
      <Intro>{words.intro}</Intro>
      <Card>
        <Row
          icon={<PodcastsOutlined />}
          title={isOn ? 'Listening' : 'Off'}
          text={isOn ? `http://127.0.0.1:${status!.port} — this computer only` : words.offText}
        >
          {isBusy ? (
            <CircularProgress size={20} aria-label="Please wait" />
          ) : (
            <Switch
              checked={isOn}
              onChange={(_event, next) => void turn(next)}
              slotProps={{ input: { role: 'switch', 'aria-label': words.label } }}
            />
          )}
        </Row>
      </Card>
      {problem && (
        <Typography role="alert" sx={{ mt: 1, color: 'error.main' }}>
          {problem}
        </Typography>
      )}
      <Box sx={{ mt: 1.5 }}>
        <Card>
          <Row
            icon={<LockOutlined />}
            title="Only this computer"
            text="Nothing on your network can reach it, and every request needs a key that changes each time you open the app."
          />
        </Card>
      </Box>
      {isOn && <TryIt name={name} status={status!} />}
    </>
  )
}
export const RenderApiPanel = () => <LocalServerPanel name="renderApi" />
export const ControlApiPanel = () => <LocalServerPanel name="controlApi" />
