import type { LiveSlide } from '../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import { normalizePresentationSettings, withTriviaDefaults } from '../../model/presentationSettings.ts'
import type { HeskFile, HeskSlide } from '../../model/records.ts'
import { resolveSlideTransition } from '../../motion/resolveTransition.ts'
import { slideOfLive } from '../../presenting/console/forAudience/index.ts'
import { consolePorts, ovcActivateSlide, ovcRerenderLiveSlide } from '../../presenting/console/index.ts'
import { toastService } from '../../services/app/toastService.ts'
import * as service from '../../services/orvane/client/index.ts'
import { isSessionLive, isViewer, liveAccess, logFailure } from '../session/access.ts'
import { postCard } from '../session/broadcast.ts'
import { buildCountdownCard } from './overlayLayers.ts'
import { applyVoteRevealStates, buildTriviaQuestion, buildTriviaStandingsState } from './questions.ts'
import { TriviaGameRunner } from './TriviaGameRunner.ts'

const { getState, setState } = useEditorStore
/** The service closes a poll by itself; when its word does not come, the game goes on this much later. */
const CLOSING_GRACE_MS = 1500

const settingsOf = (file: HeskFile | null | undefined) =>
  withTriviaDefaults(normalizePresentationSettings(file?.presentationSettings).trivia)
const questionOf = (slide: HeskSlide | undefined, file: HeskFile) => buildTriviaQuestion(slide, settingsOf(file))
const questionAt = ({ file }: Pick<LiveSlide, 'file'>, slideId: string | undefined) =>
  questionOf(
    file.slides.find(({ id }) => id === slideId),
    file,
  )
const mayPlay = () => isSessionLive() && !isViewer() && getState().ovBroadcasting

let turn: Promise<unknown> = Promise.resolve()
/** In the order of the steps, and never waited for: the room's screens move on at once. */
function tell(failure: string, call: (access: service.SessionAccess) => Promise<unknown>): void {
  if (!isSessionLive()) return
  const access = liveAccess()
  turn = turn.then(() => call(access)).catch(logFailure(failure))
}

function setPhase(
  ovTriviaPhase: 'question' | 'reveal' | 'standings' | null,
  more: Partial<ReturnType<typeof getState>> = {},
): void {
  setState({
    ovTriviaPhase,
    ovTriviaPhaseFinal: false,
    ovActivePollId: null,
    ...(!ovTriviaPhase && { ovTriviaPhaseSlideId: null }),
    ...more,
  })
}
function closeWhatIsOpen(
  pollFailure = '[ov] closing prior trivia poll failed',
  standingsFailure = '[ov] hide standings failed',
): void {
  const { ovActivePollId: pollId, ovTriviaPhase } = getState()
  if (pollId) tell(pollFailure, (access) => service.endPoll(access, pollId))
  if (ovTriviaPhase === 'standings') tell(standingsFailure, service.hideStandings)
}

let triggeredAt: number | null = null
/** The question that did not reach the phones. */
let unheardPollId: string | null = null
/** For every slide that goes on air, and null for a clear: a question opens on the phones, anything else ends the one before. */
export function ovTriggerTriviaPoll(live: LiveSlide | null): void {
  // A step of a slide's build is no new question.
  if (!mayPlay() || (live && live.pressedAt === triggeredAt)) return
  triggeredAt = live?.pressedAt ?? null
  const question = live && questionOf(slideOfLive(live), live.file)
  const { ovTriviaPhase: before, ovActivePollId } = getState()
  const isOpen = question?.id === ovActivePollId
  if (isOpen && question?.id !== unheardPollId) return
  if (!isOpen) closeWhatIsOpen()
  unheardPollId = null
  if (!question) {
    setPhase(null)
    if (before) triviaRunner.gameInterrupted()
    return
  }
  setPhase('question', { ovActivePollId: question.id, ovTriviaPhaseSlideId: question.id })
  if (before) void ovcRerenderLiveSlide()
  tell('[ov] trivia poll trigger failed', (access) =>
    service.pushPoll(access, question).catch((error: unknown) => {
      toastService.error('The question did not reach the phones. Press its slide again to ask it anew.')
      unheardPollId = question.id
      throw error
    }),
  )
  triviaRunner.reschedule()
}

function reveal(): void {
  setPhase('reveal')
  triviaRunner.reschedule()
  void ovcRerenderLiveSlide()
}
export function notePollClosed(pollId: string): void {
  const { ovTriviaPhase, ovTriviaPhaseSlideId } = getState()
  if (ovTriviaPhase === 'question' && ovTriviaPhaseSlideId === pollId) reveal()
}

const nextQuestionOf = (live: LiveSlide) =>
  live.order.findIndex(({ id, tier }, at) => at > live.stepIndex && tier !== 'overlay' && questionAt(live, id))

/** Question, answer, standings. False when the question on air has no phase left, and the next slide is due. */
export function ovAdvanceTriviaPhase(live: LiveSlide): boolean {
  const { ovTriviaPhase: phase, ovTriviaPhaseSlideId } = getState()
  if (!mayPlay() || ovTriviaPhaseSlideId !== live.slideId) return false
  if (phase === 'question') {
    closeWhatIsOpen('[ov] early poll end failed')
    reveal()
    return true
  }
  // A poll has no right answer, and so no winners.
  if (phase !== 'reveal' || !questionAt(live, live.slideId)?.correctOptionIds.length) return false
  const final = nextQuestionOf(live) < 0
  tell('[ov] show standings failed', (access) => service.showStandings(access, final))
  setPhase('standings', { ovTriviaPhaseFinal: final })
  if (final) triviaRunner.gameFinal()
  else triviaRunner.reschedule()
  void ovcRerenderLiveSlide()
  return true
}

/** What the room's screens make of a question on air. The stage always knows the answer. */
export function dressTriviaState(
  state: SlideRenderState,
  of: { slide: HeskSlide; file: HeskFile; formatId: string },
): SlideRenderState {
  const { slide, file, formatId } = of
  const { ovTriviaPhase, ovTriviaPhaseSlideId, ovTriviaPhaseFinal } = getState()
  const phase = ovTriviaPhaseSlideId === slide.id ? ovTriviaPhase : null
  if (phase === 'standings') {
    const motion = resolveSlideTransition({ globalDefault: { type: 'dissolve', durationMs: 450 } })
    const size = { width: state.width, height: state.height }
    return {
      ...state,
      ...buildTriviaStandingsState(file, size, ovTriviaPhaseFinal, formatId),
      slideKey: `${state.slideKey}:standings`,
      motion,
    }
  }
  const isRevealed = phase === 'reveal' || getCanvasFormat(formatId, file.availableFormats)?.intent === 'stage'
  const correctIds = isRevealed ? questionOf(slide, file)?.correctOptionIds : undefined
  return correctIds?.length ? { ...state, layers: applyVoteRevealStates(state.layers, correctIds) } : state
}

function resetScores(): void {
  setState({ ovLiveScores: {}, ovLastRoundStandings: null })
  tell('[ov] trivia score reset failed', (access) =>
    service.resetTriviaScores(access).catch((error: unknown) => {
      if (service.statusOf(error) !== 404) {
        toastService.warning('Couldn’t reset trivia scores')
        throw error
      }
      console.warn('[ov] trivia score reset: server does not support this route yet')
      toastService.warning('Score reset needs a newer Orvane server')
    }),
  )
}

function playFirstQuestion(): void {
  const { ovcActivePresentationFile: file, ovcCurrentPresentationSlides: order } = getState()
  const at = order.findIndex(({ id, tier }) => tier !== 'overlay' && file && questionAt({ file }, id))
  closeWhatIsOpen()
  setPhase(null)
  resetScores()
  if (at >= 0) return void ovcActivateSlide(order[at]!.id, at)
  toastService.warning('This presentation has no question to play.')
  triviaRunner.reset()
}

export const triviaRunner: TriviaGameRunner = new TriviaGameRunner({
  getCountdownSeconds: () => settingsOf(getState().ovcActivePresentationFile).countdownSeconds,
  onCountdownElapsed: playFirstQuestion,
  advance() {
    const { ovcLiveSlide: live } = getState()
    if (!live || ovAdvanceTriviaPhase(live)) return
    const at = nextQuestionOf(live)
    if (at < 0) triviaRunner.gameFinal()
    else void ovcActivateSlide(live.order[at]!.id, at, { buildStep: Infinity })
  },
  readHandoff() {
    const { ovcLiveSlide: live, ovTriviaPhase: phase } = getState()
    const { autoAdvanceGame, revealDwellMs } = settingsOf(live?.file)
    if (!live || !phase || !autoAdvanceGame) return null
    return phase === 'question' ? (questionAt(live, live.slideId)?.durationMs ?? 0) + CLOSING_GRACE_MS : revealDwellMs
  },
  onPhaseChange({ phase, countdownSecondsLeft, isPaused }) {
    setState({
      ovTriviaGamePhase: phase,
      ovTriviaGameCountdownSecondsLeft: countdownSecondsLeft,
      ovTriviaGamePaused: isPaused,
    })
    // The first question takes the card away by itself.
    if (phase !== 'live')
      void postCard(phase === 'countdown' ? buildCountdownCard(getState().ovPhoneFormatId, countdownSecondsLeft) : null)
  },
})

function resetGame(): void {
  closeWhatIsOpen('[ov] reset: ending open poll failed', '[ov] reset: hide standings failed')
  setPhase(null)
  triviaRunner.reset()
  void ovcRerenderLiveSlide()
}
/** Another machine hosts the session now: what is on the phones is its own. */
export function forgetTriviaGame(): void {
  setPhase(null)
  triviaRunner.reset()
}
export const triviaOperations = {
  start: () =>
    mayPlay() ? triviaRunner.start() : toastService.info('Go live first: the game is played on the phones.'),
  pause: () => triviaRunner.pause(),
  resume: () => triviaRunner.resume(),
  next: () => triviaRunner.next(),
  reset: resetGame,
  reset_scores: resetScores,
}
const relayed = (op: keyof typeof triviaOperations) => (): void => {
  if (!consolePorts.relay({ id: 'ov_trivia_game', args: { op } })) triviaOperations[op]()
}
export const ovStartTriviaGame = relayed('start')
export const ovPauseTriviaGame = relayed('pause')
export const ovResumeTriviaGame = relayed('resume')
export const ovNextTriviaGameStep = relayed('next')
export const ovResetTriviaGame = relayed('reset')
export const ovResetTriviaScores = relayed('reset_scores')
