import { resolveColorRef, type ResolverContext } from '../../fills/resolveValue.ts'
import { buildResolverContext } from '../../hooks/editorStore/resolverContext.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { findProvider } from '../../services/providers/ProviderRegistry.ts'
import { colorRefLabel, type ColorRef, type VariableAddress } from './colorRefLabel.ts'

/** What the swatches and roles of the open project stand for; the same object until one of them changes. */
export const useFillSwatchContext = (): ResolverContext => useEditorStore(buildResolverContext)

/** The colour that is painted: that of the swatch, where the one beside the reference may be an old one. */
export const useBoundColor = (color: string, colorRef: ColorRef | undefined): string =>
  useEditorStore((state) => (colorRef ? resolveColorRef(colorRef, color, buildResolverContext(state)) : color))

/** By their ids while nobody offers them. */
export function nameBinding({ providerId, variableId }: VariableAddress): string {
  const provider = findProvider(providerId)
  return `${provider?.label ?? providerId} · ${provider?.variables.get(variableId)?.name ?? variableId}`
}

export const useColorRefLabel = (colorRef: ColorRef | undefined): string | null =>
  useEditorStore((state) => colorRefLabel(colorRef, state, nameBinding))
