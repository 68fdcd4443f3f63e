import { CrowdGameControls } from '../games/CrowdGameControls.tsx'
import Pause from '@mui/icons-material/Pause'
import PlayArrow from '@mui/icons-material/PlayArrow'
import RestartAlt from '@mui/icons-material/RestartAlt'
import SkipNext from '@mui/icons-material/SkipNext'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { isVoteButton, previewVoteReveal } from '../../content/components/question.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { normalizePresentationSettings } from '../../model/presentationSettings.ts'
import { IconAction } from '../../presenting/console/forAudience/index.ts'
import { formatMinutesSeconds } from '../../services/orvane/joinQr.ts'
import { pollRemainingMs, rankPlayers } from '../interaction/provider.ts'
import * as trivia from '../interaction/trivia.ts'
import { bareList, inRow, Quiet, stacked, Tag, useTick } from './parts.tsx'
import { counted } from '../../services/app/amountTexts.ts'
import { isSessionLive } from '../session/access.ts'

const LAST_SECONDS_MS = 5000
/** All rows are drawn anew with every answer. */
const MOST_ROWS = 50

function TriviaPhaseChip() {
  const phase = useEditorStore((state) => state.ovTriviaPhase)
  const isTimed = useEditorStore(
    (state) => phase === 'question' && state.ovTriviaState?.pollId === state.ovTriviaPhaseSlideId,
  )
  useTick(isTimed ? 250 : null)
  const leftMs = isTimed ? pollRemainingMs(useEditorStore.getState()) : null
  const question = leftMs === null ? 'Question' : `Question · ${formatMinutesSeconds(leftMs)}`
  return (
    phase && (
      <Box data-testid="trivia-phase-chip" sx={inRow}>
        <Tag tone={leftMs !== null && leftMs <= LAST_SECONDS_MS ? 'success.main' : 'primary.main'}>
          {{ question, reveal: 'Reveal', standings: 'Standings' }[phase]}
        </Tag>
      </Box>
    )
  )
}

function TriviaGameControls() {
  const phase = useEditorStore((state) => state.ovTriviaGamePhase)
  const secondsLeft = useEditorStore((state) => state.ovTriviaGameCountdownSecondsLeft)
  const isPaused = useEditorStore((state) => state.ovTriviaGamePaused)
  const isCounting = phase === 'countdown'
  const pauseLabel = `${isPaused ? 'Resume' : 'Pause'}${isCounting ? '' : ' auto-advance'}`
  return (
    <Box
      data-testid="trivia-game-controls"
      sx={{ ...inRow, gap: 0.25, flex: '1 1 auto', fontSize: 13, whiteSpace: 'nowrap' }}
    >
      {phase === 'idle' && (
        <Button
          size="small"
          variant="outlined"
          data-testid="trivia-game-start"
          startIcon={<PlayArrow />}
          onClick={trivia.ovStartTriviaGame}
        >
          Start trivia game
        </Button>
      )}
      {isCounting && <span data-testid="trivia-game-countdown">{`Starting in ${secondsLeft}…`}</span>}
      {(isCounting || phase === 'live') && (
        <>
          <IconAction
            data-testid="trivia-game-pause"
            label={pauseLabel}
            Icon={isPaused ? PlayArrow : Pause}
            onClick={isPaused ? trivia.ovResumeTriviaGame : trivia.ovPauseTriviaGame}
          />
          <IconAction
            data-testid="trivia-game-next"
            label={isCounting ? 'Skip to first question' : 'Next step of the game'}
            tip={isCounting ? undefined : 'Next'}
            Icon={SkipNext}
            onClick={trivia.ovNextTriviaGameStep}
          />
        </>
      )}
      {phase === 'complete' && (
        <Box data-testid="trivia-game-final" sx={{ color: 'success.main', fontWeight: 600 }}>
          🏆 Final
        </Box>
      )}
      {phase !== 'idle' && (
        <IconAction
          data-testid="trivia-game-reset"
          label="Reset game"
          Icon={RestartAlt}
          onClick={trivia.ovResetTriviaGame}
        />
      )}
      <Button
        size="small"
        color="inherit"
        data-testid="trivia-game-reset-scores"
        title="Zero every player's score for this session"
        onClick={trivia.ovResetTriviaScores}
        sx={{ ml: 'auto' }}
      >
        Reset scores
      </Button>
    </Box>
  )
}

/** On the design canvas, without changing the slide that stands there. */
function RevealPreview() {
  const button = useEditorStore((state) => state.layers.find(isVoteButton))
  const isOn = useEditorStore((state) => state.previewLayerStates !== null)
  const simulate = () => {
    const state = useEditorStore.getState()
    state.setPreviewLayerStates(previewVoteReveal(button!, state.layers))
  }
  return (
    button && (
      <Box sx={inRow}>
        <Button
          size="small"
          color="inherit"
          data-testid="trivia-game-simulate-reveal"
          title="Shows the answers on the design canvas as they look once revealed"
          onClick={simulate}
        >
          Simulate reveal
        </Button>
        <Button
          size="small"
          color="inherit"
          data-testid="trivia-game-reveal-reset"
          disabled={!isOn}
          onClick={() => useEditorStore.getState().setPreviewLayerStates(null)}
        >
          Reset
        </Button>
      </Box>
    )
  )
}

function ScoreRow({ rank, name, score }: { rank: number; name: string; score: number }) {
  const isLeading = rank <= 3
  const look = {
    px: 0.75,
    py: 0.25,
    fontSize: 13,
    borderRadius: 1,
    ...(isLeading && { bgcolor: 'var(--bg-elevated)' }),
  }
  return (
    <Box component="li" sx={{ ...inRow, ...look }}>
      <Box sx={{ width: 20, color: isLeading ? 'primary.main' : 'text.secondary' }}>{rank}</Box>
      <Box sx={{ flex: 1, overflowWrap: 'anywhere' }}>{name}</Box>
      <b>{score}</b>
    </Box>
  )
}

function Scoreboard() {
  useEditorStore((state) => state.ovLiveScores)
  useEditorStore((state) => state.ovLastRoundStandings)
  const players = rankPlayers(useEditorStore.getState())
  const isLive = useEditorStore(isSessionLive)
  return (
    <Box sx={{ ...stacked, gap: 0.5 }}>
      <Box sx={{ ...inRow, justifyContent: 'space-between', fontSize: 13, fontWeight: 600 }}>
        Scoreboard
        {players.length > 0 && <Quiet>{counted(players.length, 'player')}</Quiet>}
      </Box>
      {players.length > 0 ? (
        <Box component="ol" aria-label="Scoreboard" sx={{ ...bareList, gap: 0.25 }}>
          {players.slice(0, MOST_ROWS).map(({ playerId, name, score }, index) => (
            <ScoreRow key={playerId} rank={index + 1} name={name} score={score} />
          ))}
        </Box>
      ) : (
        <Quiet>{isLive ? 'Scores appear here as players tap' : 'Scores show during a session'}</Quiet>
      )}
    </Box>
  )
}

export function GamesTab() {
  const isTrivia = useEditorStore(
    (state) =>
      state.ovTriviaGamePhase !== 'idle' ||
      normalizePresentationSettings(state.ovcActivePresentationFile?.presentationSettings).mode === 'trivia',
  )
  return (
    <Box sx={stacked}>
      <Box sx={{ ...inRow, flexWrap: 'wrap', '&:empty': { display: 'none' } }}>
        {isTrivia && <TriviaGameControls />}
        {isTrivia && <RevealPreview />}
        <TriviaPhaseChip />
      </Box>
      <CrowdGameControls />
      <Scoreboard />
    </Box>
  )
}
