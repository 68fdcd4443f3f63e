import { findCrowdGame, gameOfSlide } from '../../content/games/catalogue.ts'
import { applyFullScreenGame } from '../../content/games/gameLayers.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import type { HeskSlide } from '../../model/records.ts'
import { slideOfLive } from '../../presenting/console/forAudience/index.ts'
import { consolePorts } from '../../presenting/console/index.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { isSessionLive, isViewer } from '../session/access.ts'
import { connectionListeners } from '../session/connection.ts'
import { cgClose, cgHandleReconnect, cgHandleHostEvent, cgHandleSessionEnd, cgOpen, useCrowdGame } from './crowdGame.ts'

export function dressGameState(state: SlideRenderState, slide: HeskSlide): SlideRenderState {
  const { activeCrowdGame: game, liveSource, phase } = useCrowdGame.getState()
  return liveSource && game?.slideId === slide.id ? applyFullScreenGame(state, liveSource, phase) : state
}

let asking: Promise<boolean> | null = null
/** One question, however often "Next" is pressed meanwhile. */
function crowdGameActivationGate(slide: HeskSlide): boolean | Promise<boolean> {
  const { activeCrowdGame: game } = useCrowdGame.getState()
  // Whoever drives from another machine could not see the question, and would wait for nothing.
  const { driver, driving } = useEditorStore.getState().ovCoOp?.control ?? {}
  if (!game || game.slideId === slide.id || isViewer() || (driver && !driving)) return true
  const title = `Close ${findCrowdGame(game.gameId)?.name ?? 'the game'}?`
  return (asking ??= confirmService
    .confirm({ title, body: 'Another slide ends the game for everybody.', confirmLabel: 'Close game and go on' })
    .finally(() => (asking = null)))
}

/** A game starts with its slide and ends with the next one; a clear only hides it. */
export function followGames(): void {
  consolePorts.gates.mayActivate = crowdGameActivationGate
  connectionListeners.onHostMessage.add(cgHandleHostEvent)
  connectionListeners.onConnected.add(cgHandleReconnect)
  const isHosting = (state: EditorState) => isSessionLive(state) && !isViewer(state)
  useEditorStore.subscribe((state, before) => {
    if (isHosting(before) && !isHosting(state)) cgHandleSessionEnd()
  })
  useEditorStore.subscribe(({ ovcLiveSlide: live }, { ovcLiveSlide: before }) => {
    if (!live || live.pressedAt === before?.pressedAt) return
    if (useCrowdGame.getState().activeCrowdGame?.slideId === live.slideId) return
    // A viewer may still run one from when it was the host.
    const game = !isViewer() && gameOfSlide(slideOfLive(live) ?? {})
    if (game) cgOpen({ ...game, slideId: live.slideId })
    else cgClose()
  })
}
