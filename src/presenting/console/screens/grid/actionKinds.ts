import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { LOCAL_PROVIDER } from '../../air/slideActions.ts'
import { isLocalDestination } from '../../outputs/destinationKinds.ts'
import { screenIntentLabel, screenIntents } from '../../outputs/outputWords.ts'
import { consolePorts, type ActionKind, type ProviderBinding } from '../../ports.ts'

const choices = (labels: Record<string, string>) => Object.entries(labels).map(([value, label]) => ({ value, label }))

function consoleKinds(): Omit<ActionKind, 'providerId' | 'providerLabel'>[] {
  const { ovcWorkspace, themes } = useEditorStore.getState()
  const named = (all: { id: string; label: string }[] = []) => all.map(({ id, label }) => ({ value: id, label }))
  const outputs = named(ovcWorkspace?.destinations.filter(({ kind }) => isLocalDestination(kind)))
  const screen = {
    id: 'screen',
    label: 'Screen',
    choices: [...choices({ all: 'All screens' }), ...named(ovcWorkspace?.renderSources)],
  }
  const layers = choices({ background: 'Background', overlay: 'Overlays', slide: 'Slide', all: 'All' })
  const modes = choices({ hold: 'Hold', release: 'Release', toggle: 'Toggle' })
  const themeChoices = [...choices({ '': 'No theme' }), ...themes.map(({ id, name }) => ({ value: id, label: name }))]
  const intents = [null, ...screenIntents].map((intent) => ({ value: intent ?? '', label: screenIntentLabel(intent) }))
  return [
    { actionId: 'clear', name: 'Clear', options: [{ id: 'target', label: 'What', choices: layers }] },
    { actionId: 'layers', name: 'Show or hide layers', options: [] },
    {
      actionId: 'hold_screen',
      name: 'Hold a screen',
      options: [
        { id: 'screen', label: 'Screen', choices: outputs },
        { id: 'mode', label: 'Mode', choices: modes },
      ],
    },
    {
      actionId: 'set_screen_theme',
      name: 'Set screen theme',
      options: [screen, { id: 'theme', label: 'Theme', choices: themeChoices }],
    },
    {
      actionId: 'set_screen_intent',
      name: 'Set screen format',
      options: [screen, { id: 'intent', label: 'Format', choices: intents }],
    },
    { actionId: 'wait', name: 'Wait', options: [{ id: 'ms', label: 'Milliseconds', initial: 1000 }] },
  ]
}

/** What a slide can do when it goes on air. */
export const listActionKinds = (): ActionKind[] => [
  ...consoleKinds().map((kind) => ({ ...kind, providerId: LOCAL_PROVIDER, providerLabel: 'Hesk' })),
  ...consolePorts.showControl.listActions(),
]
export const kindOfAction = ({ providerId, actionId }: ProviderBinding): ActionKind | undefined =>
  listActionKinds().find((kind) => kind.providerId === providerId && kind.actionId === actionId)

export function describeAction(action: ProviderBinding): string {
  const { providerLabel = action.providerId, name = action.actionId } = kindOfAction(action) ?? {}
  return action.actionId ? `${providerLabel}: ${name}` : 'Choose action...'
}

/** With the choices that its fields show first. */
export const newAction = ({ providerId, actionId, options }: ActionKind): ProviderBinding => ({
  providerId,
  actionId,
  options: Object.fromEntries(options.map(({ id, choices: all, initial }) => [id, initial ?? all?.[0]?.value ?? ''])),
})
