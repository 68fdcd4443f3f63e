import type { LayerTargets } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { CanvasIntent } from '../../../model/canvasFormats.ts'
import {
  listMacros,
  LOCAL_PROVIDER,
  Provider,
  runMacro,
  type OptionChoice,
  type OptionField,
  type ProviderAction,
} from '../../../services/providers/index.ts'
import { localThemeOf } from '../../../services/themes/themeContent.ts'
import { isTimerRunning, primaryTimer } from '../../../services/timers/localTimer.ts'
import { isLocalDestination } from '../outputs/destinationKinds.ts'
import { ovcHoldDestination } from '../outputs/destinations.ts'
import { screenIntentLabel, screenIntents } from '../outputs/outputWords.ts'
import { ovcSetRenderSourceIntent, ovcSetRenderSourceStageTheme } from '../outputs/routing.ts'
import { ovcSetActiveLayersAction } from './activation.ts'
import { ovcRunClear, type ClearKind } from './clears.ts'
import { listOverlays } from './overlayBundle.ts'
import { isOverlayOn, ovcToggleOverlay } from './overlays.ts'
import { ovcNextSlide, ovcPrevSlide } from './stepping.ts'

const { getState } = useEditorStore

export interface LocalAction {
  id: string
  name: string
  fields?: () => OptionField[]
  run: (options: Record<string, string | undefined>) => unknown
}

const choicesOf = (labels: Record<string, string>) => Object.entries(labels).map(([id, label]) => ({ id, label }))
const named = (all: readonly { id: string; name: string }[]) => all.map(({ id, name }) => ({ id, label: name }))
/** It starts with its first choice. */
export const dropdown = (
  id: string,
  label: string,
  choices: readonly OptionChoice[],
  emptyText?: string,
): OptionField => ({
  type: 'dropdown',
  id,
  label,
  choices,
  ...(choices[0] && { default: choices[0].id }),
  ...(emptyText && { emptyText }),
})

const renderSources = () => getState().ovcWorkspace?.renderSources ?? []
const screenField = () => dropdown('screen', 'Screen', [{ id: 'all', label: 'All screens' }, ...renderSources()])
function eachSource(screen: string | undefined, change: (sourceId: string) => Promise<void>) {
  const sources = renderSources().filter(({ id }) => screen === 'all' || id === screen)
  if (!sources.length) throw new Error('Its screen is not there.')
  return Promise.all(sources.map(({ id }) => change(id)))
}
/** With a theme that was deleted, the screen would lose the one that it has. */
function listedTheme(themeId: string): string {
  const { themes } = getState()
  const listed = localThemeOf(themeId, themes) ?? themeId
  if (themes.length && !themes.some(({ id }) => id === listed)) throw new Error('Its theme is not there.')
  return listed
}
const intentChoices = () => screenIntents.map((id) => ({ id, label: screenIntentLabel(id) }))

const screenActions: LocalAction[] = [
  {
    id: 'layers',
    name: 'Show or hide layers',
    fields: () => [
      {
        type: 'layer-targets',
        id: 'targets',
        label: 'Layers',
        choices: [{ id: 'all', label: 'All screens' }, ...intentChoices()],
      },
    ],
    run: ({ targets }) => ovcSetActiveLayersAction((targets as LayerTargets | undefined) ?? null),
  },
  {
    id: 'hold_screen',
    name: 'Hold a screen',
    fields: () => [
      dropdown(
        'screen',
        'Screen',
        getState().ovcWorkspace?.destinations.filter(({ kind }) => isLocalDestination(kind)) ?? [],
        'No outputs yet',
      ),
      dropdown('mode', 'Mode', choicesOf({ hold: 'Hold', release: 'Release', toggle: 'Toggle' })),
    ],
    run: ({ screen = '', mode }) => ovcHoldDestination(screen, mode as 'hold' | undefined),
  },
  {
    id: 'set_screen_theme',
    name: 'Set screen theme',
    fields: () => [
      screenField(),
      dropdown('theme', 'Theme', [{ id: '', label: 'No theme' }, ...named(getState().themes)]),
    ],
    run({ screen, theme }) {
      const themeId = theme ? listedTheme(theme) : null
      return eachSource(screen, (id) => ovcSetRenderSourceStageTheme(id, themeId))
    },
  },
  {
    id: 'set_screen_intent',
    name: 'Set screen format',
    fields: () => [
      screenField(),
      dropdown('intent', 'Format', [{ id: '', label: screenIntentLabel(null) }, ...intentChoices()]),
    ],
    run: ({ screen, intent }) =>
      eachSource(screen, (id) => ovcSetRenderSourceIntent(id, (intent || null) as CanvasIntent)),
  },
]

async function switchOverlay(slideId = '', mode = 'toggle'): Promise<void> {
  if (!listOverlays(getState()).some(({ slide }) => slide.id === slideId)) throw new Error('Its overlay is not there.')
  if (mode === 'toggle' || (mode === 'show') !== isOverlayOn(slideId)) await ovcToggleOverlay(slideId)
}

const clearTargets = { background: 'Background', overlay: 'Overlays', slide: 'Slide', audio: 'Audio', all: 'All' }
const slideActions: LocalAction[] = [
  { id: 'next', name: 'Next slide', run: ovcNextSlide },
  { id: 'previous', name: 'Previous slide', run: ovcPrevSlide },
  {
    id: 'clear',
    name: 'Clear',
    fields: () => [dropdown('target', 'What', choicesOf(clearTargets))],
    run: ({ target }) => ovcRunClear((target === 'overlay' ? 'overlays' : target) as ClearKind),
  },
  {
    id: 'overlay',
    name: 'Show an overlay',
    fields: () => [
      dropdown('overlay', 'Overlay', named(listOverlays(getState()).map(({ slide }) => slide)), 'No overlays yet'),
      dropdown('mode', 'Mode', choicesOf({ show: 'Show', hide: 'Hide', toggle: 'Toggle' })),
    ],
    run: ({ overlay, mode }) => switchOverlay(overlay, mode),
  },
]

function operateTimer(timerId: string | undefined, op: string | undefined): void {
  const { localTimers, ltStartTimer, ltPauseTimer, ltResetTimer } = getState()
  const timer = timerId === 'primary' ? primaryTimer(localTimers) : localTimers.find(({ id }) => id === timerId)
  if (!timer) throw new Error('Its timer is not there.')
  if (op === 'reset' || op === 'restart') ltResetTimer(timer.id)
  if (op === 'stop' || (op === 'toggle' && isTimerRunning(timer))) ltPauseTimer(timer.id)
  else if (op !== 'reset') ltStartTimer(timer.id)
}

const timerOperations = {
  start: 'Start',
  stop: 'Pause',
  toggle: 'Start or pause',
  reset: 'Reset',
  restart: 'Start anew',
}
const modes = { control: 'Present', design: 'Create', document: 'Edit', projects: 'Projects', home: 'Home' }
const showActions: LocalAction[] = [
  {
    id: 'timer',
    name: 'Timer',
    fields: () => [
      dropdown('timer', 'Timer', [...named(getState().localTimers), { id: 'primary', label: 'The one used last' }]),
      dropdown('op', 'Do', choicesOf(timerOperations)),
    ],
    run: ({ timer, op }) => operateTimer(timer, op),
  },
  {
    id: 'run_macro',
    name: 'Run a macro',
    fields: () => [dropdown('macro', 'Macro', named(listMacros()), 'No macros yet')],
    run: ({ macro = '' }) => runMacro(macro),
  },
  {
    id: 'wait',
    name: 'Wait',
    fields: () => [{ type: 'number', id: 'ms', label: 'Milliseconds', default: 1000, min: 0 }],
    run: ({ ms }) => new Promise((resolve) => setTimeout(resolve, Number(ms) || 0)),
  },
  {
    id: 'switch_mode',
    name: 'Go to a screen',
    fields: () => [dropdown('mode', 'Screen', choicesOf(modes))],
    run: ({ mode = '' }) => mode in modes && getState().setEditorMode(mode),
  },
]

const actions = new Map<string, LocalAction>()
/** What this program itself can be made to do by a slide, a button or a macro. */
export const localProvider = new Provider({
  id: LOCAL_PROVIDER,
  label: 'Hesk',
  run: (actionId, options) => actions.get(actionId)!.run(options as Record<string, string>),
})

const offered = ({ id, name, fields }: LocalAction): ProviderAction => ({
  id,
  name,
  get options() {
    return fields?.() ?? []
  },
})
/** For the areas above the console too. */
export function addLocalActions(added: readonly LocalAction[]): void {
  for (const action of added) actions.set(action.id, action)
  localProvider.setActions([...actions.values()].map(offered))
}
export const addConsoleActions = (): void => addLocalActions([...slideActions, ...screenActions, ...showActions])
