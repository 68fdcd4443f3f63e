import { liveVariablesOf } from '../../../fills/resolveValue.ts'
import type { LiveValue, SlideRenderState } from '../../../layers/renderState.ts'
import { jsonValuesEqual } from '../../../model/equality.ts'
import { liveValues } from '../../../services/liveValues.ts'
import { isDemandKind, type DemandKind } from '../../../services/providers/outputDemandGate.ts'

const variablesOf = ({ layers, overlayLayers = [] }: SlideRenderState) => liveVariablesOf([...layers, ...overlayLayers])

/** The words of slides cost nothing to tell; their pictures do. */
export const demandOf = (state: SlideRenderState): Set<DemandKind> =>
  new Set(
    variablesOf(state)
      .filter(({ providerId, variableId }) => providerId !== 'playback' || variableId.endsWith('.image'))
      .map(({ providerId }) => providerId)
      .filter(isDemandKind),
  )

/** With the values that its layers follow as they are now; the same object when it has them already. */
export function withLiveValues(state: SlideRenderState): SlideRenderState {
  const { providers } = liveValues.scope()
  const values = variablesOf(state).map(({ providerId, variableId }): LiveValue => {
    const value = providers.get(providerId)?.variables.get(variableId)?.value
    return { providerId, variableId, ...(value !== undefined && { value }) }
  })
  return jsonValuesEqual(values, state.liveValues ?? []) ? state : { ...state, liveValues: values }
}
