import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'

/** The layer as it is now: a drag in a colour picker lasts longer than one drawing of the panel. */
export const currentLayer = (layer: Layer): Layer =>
  useEditorStore.getState().layers.find(({ id }) => id === layer.id) ?? layer

/** Fields that the patch leaves undefined are taken away. */
export const patched = <Values extends object>(values: Values | undefined, patch: Record<string, unknown>): Values =>
  Object.fromEntries(Object.entries({ ...values, ...patch }).filter(([, value]) => value !== undefined)) as Values
