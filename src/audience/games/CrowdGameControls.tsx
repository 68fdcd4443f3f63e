import MoreVert from '@mui/icons-material/MoreVert'
import Pause from '@mui/icons-material/Pause'
import PlayArrow from '@mui/icons-material/PlayArrow'
import RestartAlt from '@mui/icons-material/RestartAlt'
import SkipNext from '@mui/icons-material/SkipNext'
import Stop from '@mui/icons-material/Stop'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEffect, useState, type KeyboardEvent } from 'react'
import type { GameVideo } from '../../../bridge/areas/liveInputs.ts'
import { findCrowdGame, type CrowdGame } from '../../content/games/catalogue.ts'
import { normalizeGameSettings } from '../../content/games/gameSettings.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { thisComputer } from '../../services/app/thisComputer.ts'
import {
  caption,
  IconAction,
  oneLine,
  ovcSetSlideGame,
  useChoiceMenu,
} from '../../presenting/console/forAudience/index.ts'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { GameFieldsEditor } from '../../ui/fields/GameFieldsEditor.tsx'
import { inRow, Problem, Quiet, stacked } from '../panels/parts.tsx'
import { logFailure } from '../session/access.ts'
import {
  cgClose,
  cgCommand,
  cgSetSoundMuted,
  cgSetWindowVisible,
  cgUpdateSettings,
  useCrowdGame,
  type GameRequest,
} from './crowdGame.ts'

const statusTexts = {
  idle: '',
  opening: 'Opening…',
  live: 'Live',
  'screen-only': 'On screen only',
  error: 'Not started',
}
const wrapping = { ...inRow, flexWrap: 'wrap', gap: 0.5, '&:empty': { display: 'none' } } as const
const commandIcons = new Map(
  Object.entries({
    play: <PlayArrow />,
    pause: <Pause />,
    next: <SkipNext />,
    restart: <RestartAlt />,
    stop: <Stop />,
  }),
)
type HostApi = NonNullable<typeof globalThis.desktopAPI>['crowdGame']

function GameOptions({ api }: { api: HostApi }) {
  const isVisible = useCrowdGame((state) => state.cgWindowVisible)
  const [cgVideo, setVideo] = useState<GameVideo | null>(null)
  useEffect(() => {
    api.getVideo().then(setVideo, () => {})
    return api.onVideo(setVideo)
  }, [api])
  const cgSetVideoMode = (mode: string) => api.setVideo(mode).then(setVideo)
  const [openMenu, menu] = useChoiceMenu(() => [
    {
      label: 'Show game window',
      testId: 'crowd-game-show-window',
      isOn: isVisible,
      act: () => cgSetWindowVisible(!isVisible),
    },
    ...(cgVideo ? ['1080p', '720p'] : []).map((mode) => ({
      label: `Game video: ${mode}`,
      testId: `crowd-game-video-${mode}`,
      isOn: mode === cgVideo?.mode,
      act: () => cgSetVideoMode(mode),
    })),
    cgVideo?.lowered === true && {
      label: `Lowered: ${thisComputer()} dropped frames at 1080p`,
      testId: 'crowd-game-video-lowered',
      isDisabled: true,
    },
  ])
  return (
    <>
      <IconAction data-testid="crowd-game-menu" label="Game options" Icon={MoreVert} onClick={openMenu} />
      {menu}
    </>
  )
}

function CrowdGameSettingsDialog({
  game,
  known,
  onClose,
}: {
  game: GameRequest
  known: CrowdGame
  onClose: () => void
}) {
  const [settings, setSettings] = useState(() => normalizeGameSettings(known.fields, game.settings))
  const save = () => {
    ovcSetSlideGame(game.slideId, { gameId: game.gameId, settings }).catch(
      logFailure('[ov] the game’s settings were not saved:'),
    )
    cgUpdateSettings(settings)
    onClose()
  }
  const actions = (
    <>
      <QuietButton onClick={onClose}>Cancel</QuietButton>
      <MainButton data-testid="crowd-game-settings-save" onClick={save}>
        Save
      </MainButton>
    </>
  )
  return (
    <DialogFrame title={`${known.name} settings`} maxWidth="xs" onClose={onClose} actions={actions}>
      <div data-testid="crowd-game-settings-dialog">
        <GameFieldsEditor
          fields={known.fields}
          values={settings}
          onChange={setSettings}
          testIdPrefix="crowd-game-settings-field"
        />
      </div>
    </DialogFrame>
  )
}

function RunningGame({ game, onSettings }: { game: GameRequest; onSettings: () => void }) {
  const { cgStatus, accepting, cgPlayerCount, cgHostCommands, cgHostStatus, cgSoundMuted } = useCrowdGame()
  const phones = useEditorStore((state) => state.ovConnectedCount)
  return (
    <>
      <Box sx={{ ...inRow, ...caption }}>
        <Box
          sx={{
            flex: 'none',
            width: 8,
            height: 8,
            borderRadius: '50%',
            bgcolor: accepting ? 'success.main' : 'text.disabled',
          }}
        />
        <Box data-testid="crowd-game-accepting" data-accepting={accepting} sx={{ flex: 1 }}>
          {accepting ? 'Accepting picks' : 'Picks locked'}
        </Box>
        <span data-testid="crowd-game-players">
          {cgStatus === 'live' ? `${cgPlayerCount} playing · ${phones} phones` : 'Phones not connected'}
        </span>
      </Box>
      <Box data-testid="crowd-game-commands" sx={wrapping}>
        {cgHostCommands.map(({ id, label, enabled, primary, danger, tooltip, icon = '' }) => (
          <Button
            key={id}
            size="small"
            disableElevation
            variant={primary ? 'contained' : 'outlined'}
            color={danger ? 'error' : 'primary'}
            title={tooltip}
            startIcon={commandIcons.get(icon)}
            aria-label={label}
            data-command-id={id}
            data-primary={primary === true}
            data-danger={danger === true}
            disabled={!enabled}
            onClick={() => cgCommand(id)}
          >
            {label.slice(0, 40)}
          </Button>
        ))}
      </Box>
      {cgHostStatus && (
        <div data-testid="crowd-game-host-status">
          <Quiet>{cgHostStatus.slice(0, 200)}</Quiet>
        </div>
      )}
      <Box sx={{ ...wrapping, gap: 0, ml: -0.5 }}>
        <Button
          size="small"
          color="inherit"
          data-testid="crowd-game-sound"
          data-muted={cgSoundMuted}
          onClick={() => cgSetSoundMuted(!cgSoundMuted)}
        >
          {cgSoundMuted ? 'Unmute sound' : 'Mute sound'}
        </Button>
        {findCrowdGame(game.gameId) && (
          <Button size="small" color="inherit" data-testid="crowd-game-settings-open" onClick={onSettings}>
            Settings…
          </Button>
        )}
        <Button size="small" color="error" onClick={cgClose}>
          Close game
        </Button>
      </Box>
    </>
  )
}

function runPrimaryCommand(event: KeyboardEvent): void {
  // On one of its buttons, Enter presses that button.
  if (event.key !== 'Enter' || event.repeat || event.target !== event.currentTarget) return
  const command = useCrowdGame.getState().cgHostCommands.find(({ primary, enabled }) => primary && enabled)
  if (!command) return
  event.preventDefault()
  event.stopPropagation()
  cgCommand(command.id)
}

export function CrowdGameControls() {
  const { activeCrowdGame: game, cgStatus, cgError, cgNote, isOverdue } = useCrowdGame()
  const [isEditing, setEditing] = useState(false)
  const [known, api] = [findCrowdGame(game?.gameId), globalThis.desktopAPI?.crowdGame]
  const problem =
    cgError || (isOverdue ? 'The game has not started. Check the connection, or close it and try again.' : '')
  return (
    <>
      <Box
        role="group"
        aria-label="Game"
        data-testid="crowd-game-controls"
        tabIndex={0}
        onKeyDown={runPrimaryCommand}
        sx={{ ...stacked, gap: 0.5, mt: -0.5, outlineOffset: -1 }}
      >
        <Box sx={inRow}>
          <Box sx={{ ...oneLine, flex: 1, ...(game ? { fontSize: 13, fontWeight: 600 } : caption) }}>
            {game ? (known?.name ?? game.gameId) : 'Games start when their slide goes live'}
          </Box>
          <Box
            data-testid="crowd-game-status"
            sx={{ ...caption, ...(cgStatus === 'error' && { color: 'error.light' }) }}
          >
            {statusTexts[cgStatus]}
          </Box>
          {api && <GameOptions api={api} />}
        </Box>
        {game && <RunningGame game={game} onSettings={() => setEditing(true)} />}
        {(problem || cgNote) && (
          <div data-testid="crowd-game-note">{problem ? <Problem>{problem}</Problem> : <Quiet>{cgNote}</Quiet>}</div>
        )}
      </Box>
      {isEditing && game && known && (
        <CrowdGameSettingsDialog game={game} known={known} onClose={() => setEditing(false)} />
      )}
    </>
  )
}
