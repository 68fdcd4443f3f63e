import type { Layer } from './layer.ts'

/** Where a text takes its words from, in place of its own. */
export interface TextBinding {
  enabled?: boolean
  source?: string
  sourceLayer?: { slideId?: string; layerId: string } | undefined
  /** Without a variable until one is picked. */
  provider?: { providerId: string; variableId?: string } | undefined
  template?: string | undefined
  textFilter?: unknown
  fallback?: string | undefined
}

/** Undefined for a text that shows its own words. */
export function textBindingOf({ text }: Pick<Layer, 'text'>): TextBinding | undefined {
  const binding = text?.['dataBinding'] as TextBinding | undefined
  return binding?.enabled === false ? undefined : binding
}

export const bindingToken = (providerId: string, variableId: string): string => `{${providerId}.${variableId}}`

/** The live value that a text shows; of several, the first. */
export function boundVariableOf(layer: Pick<Layer, 'text'>): TextBinding['provider'] {
  const { provider, template = '' } = textBindingOf(layer) ?? {}
  const [, providerId, variableId] = /\{([^{}.:]+)[.:]([^{}]+)\}/.exec(template) ?? []
  return provider?.variableId || !providerId ? provider : { providerId, variableId: variableId! }
}

export const boundProviderIds = (layers: readonly Layer[]): string[] => [
  ...new Set(layers.flatMap((layer) => boundVariableOf(layer)?.providerId ?? [])),
]

/**
 * Texts of a copy repeat what was copied with them, not the original's words. With `slideId` a whole slide was copied, and
 * its formats follow each other as before.
 */
export const relinkTexts = (layers: readonly Layer[], ids: ReadonlyMap<string, string>, slideId?: string): Layer[] =>
  layers.map((layer) => {
    const binding = layer.text?.['dataBinding'] as TextBinding | undefined
    const layerId = ids.get(binding?.sourceLayer?.layerId ?? '')
    // It follows itself in another format, where nothing was copied.
    if (!layerId || (!slideId && layerId === layer.id)) return layer
    const sourceLayer = { ...binding!.sourceLayer, layerId, ...(slideId && { slideId }) }
    return { ...layer, text: { ...layer.text!, dataBinding: { ...binding, sourceLayer } } }
  })

/** Texts that repeat another one of their list hold its words, so that whatever draws or exports them needs no more. */
export function followLinkedWords(layers: Layer[]): Layer[] {
  const followed = layers.map((layer) => {
    const { source, sourceLayer } = textBindingOf(layer) ?? {}
    const leader = source === 'layer' ? layers.find(({ id }) => id === sourceLayer?.layerId)?.text : undefined
    if (!leader || JSON.stringify(leader.content) === JSON.stringify(layer.text!.content)) return layer
    const { structuredText: _ofOtherWords, ...text } = layer.text!
    return { ...layer, text: { ...text, content: leader.content } }
  })
  return followed.some((layer, index) => layer !== layers[index]) ? followed : layers
}
