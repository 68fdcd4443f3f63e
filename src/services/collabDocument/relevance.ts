import type { VariantAddress } from '../../model/variantKeys.ts'
import { isMap, type ReplicatedList } from './replicatedValues.ts'

/** A change somewhere below the `slides` list, as its deep observer reports it. */
export interface DeepChange {
  /** From the list to what changed. */
  path: readonly (string | number)[]
  /** Of a map: the keys that changed. */
  keysChanged?: ReadonlySet<string | null>
}

/** Whether the change reaches the layers of the variant at the address. */
export function touchesVariantLayers(
  { path, keysChanged }: DeepChange,
  slides: ReplicatedList,
  { slideId, variantKey }: VariantAddress,
): boolean {
  const [index, ...steps] = path
  if (typeof index !== 'number') return false
  const slide = slides.get(index)
  if (!isMap(slide) || slide.get('id') !== slideId) return false
  const road = ['variants', variantKey, 'layers']
  const missed = road.findIndex((step, depth) => steps[depth] !== step)
  if (missed < 0) return true
  return missed === steps.length && (keysChanged?.has(road[missed]!) ?? false)
}
