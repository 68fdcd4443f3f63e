import SystemUpdateAlt from '@mui/icons-material/SystemUpdateAlt'
import Button from '@mui/material/Button'
import LinearProgress from '@mui/material/LinearProgress'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import type { UpdateChannel, UpdateState } from '../../../bridge/areas/app.ts'
import { toastService } from '../../services/app/toastService.ts'
import { useUpdaterState } from '../frame/account/useUpdaterState.ts'
import { Card, Row } from './parts.tsx'

const describe = ({ status, updateVersion, error }: UpdateState): string =>
  ({
    idle: 'No update is waiting.',
    checking: 'Looking for an update…',
    downloading: 'Downloading update…',
    ready: `Version ${updateVersion ?? ''} is ready to install.`.replace('  ', ' '),
    error: `The last update failed: ${error ?? 'unknown error'}`,
  })[status]

/** Null until the host has answered. */
function useChannel(): [
  { channel: UpdateChannel; updatesAvailable: boolean } | null,
  (channel: UpdateChannel) => void,
] {
  const [facts, setFacts] = useState<{ channel: UpdateChannel; updatesAvailable: boolean } | null>(null)
  useEffect(() => {
    globalThis.desktopAPI?.updater.getState().then(setFacts, () => {})
  }, [])
  const choose = (channel: UpdateChannel) => {
    setFacts((known) => known && { ...known, channel })
    void globalThis.desktopAPI?.updater.setChannel(channel)
  }
  return [facts, choose]
}

async function checkNow(): Promise<void> {
  try {
    const { available, version } = await globalThis.desktopAPI!.updater.checkNow()
    toastService.info(available ? `Version ${version} is being downloaded.` : 'This is the newest version.')
  } catch (error) {
    toastService.error(`Could not look for updates: ${error instanceof Error ? error.message : String(error)}`)
  }
}

export function UpdatesPanel() {
  const { state, appVersion } = useUpdaterState()
  const [facts, choose] = useChannel()
  const isReady = state.status === 'ready'
  const text = facts?.updatesAvailable === false ? 'This edition is updated by whoever installed it.' : describe(state)
  return (
    <>
      <Card>
        <Row icon={<SystemUpdateAlt />} title={`Hesk Editor ${appVersion ?? ''}`} text={text}>
          {facts?.updatesAvailable && !isReady && (
            <Button
              variant="outlined"
              disabled={state.status === 'checking' || state.status === 'downloading'}
              onClick={() => void checkNow()}
            >
              Check now
            </Button>
          )}
          {isReady && (
            <Button variant="contained" onClick={() => void globalThis.desktopAPI?.updater.restartAndInstall()}>
              Restart to update
            </Button>
          )}
        </Row>
        {state.status === 'downloading' && (
          <LinearProgress
            aria-label="Downloading update"
            sx={{ mt: 1.5 }}
            {...(state.percent !== undefined && { variant: 'determinate', value: state.percent })}
          />
        )}
        {isReady && state.notes && (
          <Typography variant="body2" sx={{ mt: 1.5, whiteSpace: 'pre-wrap' }}>
            {state.notes}
          </Typography>
        )}
      </Card>
      {facts?.updatesAvailable && (
        <TextField
          select
          label="Versions"
          value={facts.channel}
          onChange={(event) => choose(event.target.value as UpdateChannel)}
          sx={{ mt: 2.5, width: 260 }}
        >
          <MenuItem value="latest">Finished versions</MenuItem>
          <MenuItem value="beta">Test versions too</MenuItem>
        </TextField>
      )}
    </>
  )
}
