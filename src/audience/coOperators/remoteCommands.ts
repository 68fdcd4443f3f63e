import { cgCommand, cgOpen } from '../games/crowdGame.ts'
import { loadButtonActions } from '../../control/index.ts'

import type { PourSpec } from '../../hooks/editorStore/controlPagesSlice.ts'
import { runningPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { isRecord } from '../../model/equality.ts'
import { playPresentation } from '../../playlists/index.ts'
import { deckLoaded, loadPlaylistItemPresentation, ovcSetSelectedItemId } from '../../playlists/running/index.ts'
import * as forAudience from '../../presenting/console/forAudience/index.ts'
import * as presenting from '../../presenting/console/index.ts'
import { tlRunTransportCommand } from '../../presenting/timeline/index.ts'
import { runMacro } from '../../services/providers/index.ts'
import { ovOpenForm } from '../interaction/forms.ts'
import { triviaOperations } from '../interaction/trivia.ts'
import { runsheetRowFor } from '../session/decks.ts'
import { localDeck } from './showState.ts'

const { getState } = useEditorStore

type Arguments = Record<string, unknown>
interface RunContext {
  /** Else the presentation must be loaded already. */
  mayOpenDecks?: boolean
}
export interface RemoteCommandSpec {
  /** What the press is called in notices. */
  label: string
  /** A co-operator's machine may send it; else only another window of this one. */
  coOp: boolean
  requiresBackend?: boolean
  validateArgs: (args: Arguments) => boolean
  /** Fails with a sentence for the user. */
  run: (args: Arguments, context: RunContext) => unknown
}

type Check<Value> = (value: unknown) => value is Value
const text = (value: unknown): value is string => typeof value === 'string'
const finite = (value: unknown): value is number => Number.isFinite(value)
const integer = (value: unknown): value is number => Number.isInteger(value)
const oneOf =
  <const Choice extends string>(...choices: Choice[]) =>
  (value: unknown): value is Choice =>
    choices.includes(value as Choice)
const optional =
  <Value>(check: Check<Value>) =>
  (value: unknown): value is Value | undefined =>
    value === undefined || value === null || check(value)
const shaped =
  <Shape>(checks: { [Name in keyof Shape]: Check<Shape[Name]> }) =>
  (value: unknown): value is Shape =>
    isRecord(value) && Object.entries<Check<unknown>>(checks).every(([name, check]) => check(value[name]))

function command<Shape>(
  label: string,
  checks: { [Name in keyof Shape]: Check<Shape[Name]> },
  run: (args: Shape, context: RunContext) => unknown,
): RemoteCommandSpec {
  return { label, coOp: true, validateArgs: shaped(checks), run: (args, context) => run(args as Shape, context) }
}
/** For ProPresenter or FreeShow, from a window that joined this one. */
const classic: typeof command = (...given) => ({ ...command(...given), coOp: false, requiresBackend: true })

async function loadItem(itemId: string): Promise<void> {
  ovcSetSelectedItemId(itemId)
  await deckLoaded()
}
interface DeckRef {
  fileId: string
  itemId?: string | undefined
  projectId?: string | undefined
  name?: string | undefined
}
async function ensureDeckOpenOnHost(
  { fileId, itemId, projectId, name }: DeckRef,
  { mayOpenDecks }: RunContext,
): Promise<void> {
  // That of a row which was pressed just before.
  if (!mayOpenDecks) await deckLoaded()
  const deck = name ? `"${name}"` : 'That presentation'
  const isLoaded = () => getState().ovcActivePresentationFile?.id === fileId
  const row = runsheetRowFor(fileId, itemId)
  if (!mayOpenDecks && !isLoaded()) throw new Error(`${deck} isn't open here.`)
  if (mayOpenDecks && row && (row.itemId === itemId || !isLoaded())) await loadItem(row.itemId)
  else if (!isLoaded()) {
    if (!localDeck({ fileId, projectId })) throw new Error(`${deck} isn't in the host Mac's workspace.`)
    await loadPlaylistItemPresentation({ fileId, projectId })
  }
  if (!isLoaded()) throw new Error(`The host couldn't open ${deck}.`)
}

const sceneRef = shaped({ slideId: text, fileId: text, projectId: text })
const ofScene =
  (run: typeof forAudience.ovcTakeScene) =>
  ({ busId, sceneRef: ref }: { busId?: string; sceneRef: Record<'slideId' | 'fileId' | 'projectId', string> }) =>
    run(busId ?? null, { slideId: ref.slideId, fileId: ref.fileId, projectId: ref.projectId })
const pourSpec = (value: unknown): value is PourSpec => shaped({ role: text, content: isRecord })(value)
const timerOperation = { timerId: text, op: oneOf('start', 'stop', 'reset') }
const clearedLayer = oneOf(
  'all',
  'slide',
  'media',
  'audio',
  'overlays',
  'announcements',
  'props',
  'messages',
  'video_input',
)
const activation = {
  slideId: text,
  fileId: optional(text),
  itemId: optional(text),
  projectId: optional(text),
  name: optional(text),
  stepIndex: optional(finite),
  opts: optional(
    shaped({
      busTransition: optional(isRecord),
      busId: optional(text),
      buildStep: optional(integer),
      cueAt: optional(finite),
    }),
  ),
}

/** What another machine or window may ask of this console. Each runs the action that relayed it. */
type CoOpCommandRegistry = Record<string, RemoteCommandSpec>
const remoteCommandTable: CoOpCommandRegistry = {
  ov_activate_slide: command('Slide', activation, async ({ slideId, fileId, stepIndex, opts, ...deck }, context) => {
    const isNewest = forAudience.beginPress()
    if (fileId) await ensureDeckOpenOnHost({ ...deck, fileId }, context)
    // A slide that had to wait for its deck yields to whatever was pressed meanwhile.
    if (isNewest()) await presenting.ovcActivateSlide(slideId, stepIndex, forAudience.sanitizeActivateSlideOpts(opts))
  }),
  ov_take_scene: command('Take scene', { busId: optional(text), sceneRef }, ofScene(forAudience.ovcTakeScene)),
  ov_preview_scene: command('Preview scene', { busId: optional(text), sceneRef }, ofScene(forAudience.ovcPreviewScene)),
  ov_take: command('Take', { busId: optional(text) }, ({ busId }) => forAudience.ovcTake(busId ?? null)),
  ov_hold_screen: command(
    'Hold screen',
    { destinationId: text, mode: oneOf('toggle', 'hold', 'release') },
    ({ destinationId, mode }) => forAudience.ovcHoldDestination(destinationId, mode),
  ),
  ov_game_open: command('Game', { gameId: text, settings: isRecord, slideId: optional(text) }, ({ slideId, ...game }) =>
    cgOpen({ ...game, slideId: slideId ?? getState().ovcLiveSlide?.slideId ?? '' }),
  ),
  ov_game_command: command('Game', { commandId: text }, ({ commandId }) => cgCommand(commandId)),
  ov_clear_slide: command('Clear slide', {}, () => presenting.ovcRunClear('slide')),
  ov_clear_background: command('Clear background', {}, () => presenting.ovcRunClear('background')),
  ov_clear_overlays: command('Clear overlays', {}, () => presenting.ovcRunClear('overlays')),
  ov_clear_all: command('Clear all', {}, () => presenting.ovcRunClear('all')),
  ov_toggle_overlay: command(
    'Overlay',
    { slideId: text, transitionOverride: optional(isRecord) },
    ({ slideId, transitionOverride }) => presenting.ovcToggleOverlay(slideId, transitionOverride),
  ),
  ov_next: command('Next', {}, () => presenting.ovcNextSlide()),
  ov_prev: command('Previous', {}, () => presenting.ovcPrevSlide()),
  ov_transport: command('Timing', { action: oneOf('play', 'pause', 'resume') }, ({ action }) =>
    tlRunTransportCommand(action),
  ),
  ov_timer_operation: command('Timer', timerOperation, ({ timerId, op }) => {
    const { localTimers, ltStartTimer: start, ltPauseTimer: stop, ltResetTimer: reset } = getState()
    if (!localTimers.some(({ id }) => id === timerId)) throw new Error('The host has no such timer.')
    return { start, stop, reset }[op](timerId)
  }),
  ov_form_open: command('Open form', { formId: text }, ({ formId }) => ovOpenForm(formId)),
  ov_trivia_game: command(
    'Trivia game',
    { op: oneOf('start', 'pause', 'resume', 'next', 'reset', 'reset_scores') },
    ({ op }) => triviaOperations[op](),
  ),
  ov_macro: command('Macro', { macroId: text }, ({ macroId }) => runMacro(macroId)),
  ov_presentation_button: command(
    'Presentation button',
    { presentationRef: shaped({ projectId: text, fileId: text }) },
    async ({ presentationRef }) => {
      if (!(await playPresentation({ ...presentationRef, source: 'hesk' })))
        throw new Error("The host couldn't open that presentation.")
    },
  ),
  ov_pour_overlay: command(
    'Overlay',
    { slideId: text, pourSpec, transition: optional(isRecord) },
    async ({ slideId, ...action }) => {
      const { pourOverlay } = await loadButtonActions()
      await pourOverlay({ localTarget: slideId, ...action } as Parameters<typeof pourOverlay>[0])
    },
  ),
  activate_hesk_item: command('Playlist item', { itemId: text }, ({ itemId }) => {
    if (!runningPlaylist(getState())?.items.some(({ id }) => id === itemId))
      throw new Error('The playlist that runs on the host has no such item.')
    ovcSetSelectedItemId(itemId)
  }),
  trigger_slide: classic('Slide', { presentationUuid: text, slideIndex: integer }, ({ presentationUuid, slideIndex }) =>
    forAudience.ctrlTriggerSlide(presentationUuid, slideIndex),
  ),
  next: classic('Next', {}, () => presenting.ctrlStep(1)),
  previous: classic('Previous', {}, () => presenting.ctrlStep(-1)),
  clear_layer: classic('Clear layer', { layer: clearedLayer }, ({ layer }) => forAudience.ctrlClearLayer(layer)),
  timer_operation: classic('Timer', timerOperation, ({ timerId, op }) => forAudience.ctrlTimerOperation(timerId, op)),
  trigger_message: classic('Message', { messageId: text, tokens: optional(isRecord) }, ({ messageId, tokens }) =>
    forAudience.ctrlTriggerMessage(messageId, (tokens ?? {}) as Record<string, string>),
  ),
  clear_message: classic('Clear message', { messageId: text }, ({ messageId }) =>
    forAudience.ctrlClearMessage(messageId),
  ),
  trigger_look: classic('Look', { lookId: text }, ({ lookId }) => forAudience.ctrlTriggerLook(lookId)),
  trigger_prop: classic('Prop', { propId: text }, ({ propId }) => forAudience.ctrlTriggerProp(propId)),
  clear_prop: classic('Clear prop', { propId: text }, ({ propId }) => forAudience.ctrlClearProp(propId)),
  trigger_macro: classic('Macro', { macroId: text }, ({ macroId }) => forAudience.ctrlTriggerMacro(macroId)),
}
export const findRemoteCommand = (id: string): RemoteCommandSpec | undefined =>
  Object.hasOwn(remoteCommandTable, id) ? remoteCommandTable[id] : undefined
