export type LevelsChannel = {
  inputBlack: number
  inputWhite: number
  gamma: number
  outputBlack: number
  outputWhite: number
}

export const unchangedLevels: LevelsChannel = {
  inputBlack: 0,
  inputWhite: 255,
  gamma: 1,
  outputBlack: 0,
  outputWhite: 255,
}
const leastGap = 2

type Ends = Record<'inputMin' | 'inputMax' | 'outputMin' | 'outputMax', number>
/** Imported adjustments call the ends Min and Max. */
export function readLevels(stored: Partial<LevelsChannel & Ends> = {}): LevelsChannel {
  const { inputMin = 0, inputMax = 255, outputMin = 0, outputMax = 255, ...named } = stored
  return {
    gamma: 1,
    inputBlack: inputMin,
    inputWhite: inputMax,
    outputBlack: outputMin,
    outputWhite: outputMax,
    ...named,
  }
}

/** Black stays below white on the input side; on the output side the other order inverts. */
export function boundsOf(levels: LevelsChannel, field: keyof LevelsChannel): { min: number; max: number } {
  if (field === 'gamma') return { min: 0.1, max: 9.99 }
  if (field === 'inputBlack') return { min: 0, max: Math.max(0, levels.inputWhite - leastGap) }
  return { min: field === 'inputWhite' ? Math.min(255, levels.inputBlack + leastGap) : 0, max: 255 }
}

export function withLevel(levels: LevelsChannel, field: keyof LevelsChannel, value: number): LevelsChannel {
  const { min, max } = boundsOf(levels, field)
  return { ...levels, [field]: Number(Math.min(max, Math.max(min, value)).toFixed(field === 'gamma' ? 2 : 0)) }
}

/** Where a handle stands on its bar, from 0 to 255: that of the gamma at the level which becomes middle grey. */
export function levelOf(levels: LevelsChannel, field: keyof LevelsChannel): number {
  const { inputBlack, inputWhite, gamma } = levels
  return field === 'gamma' ? inputBlack + (inputWhite - inputBlack) * 0.5 ** gamma : levels[field]
}
export function withHandleAt(levels: LevelsChannel, field: keyof LevelsChannel, level: number): LevelsChannel {
  const share = (level - levels.inputBlack) / (levels.inputWhite - levels.inputBlack)
  return withLevel(levels, field, field === 'gamma' ? -Math.log2(Math.max(1e-4, share)) : level)
}

/** The range that holds all of a picture but its few darkest and brightest pixels. */
export function autoLevelsRange(
  bins: readonly number[],
  clipPercent = 0.1,
): Pick<LevelsChannel, 'inputBlack' | 'inputWhite'> {
  const clipped = (bins.reduce((sum, count) => sum + count, 0) * clipPercent) / 100
  const firstKept = (counts: readonly number[]) => {
    let passed = 0
    return Math.max(
      0,
      counts.findIndex((count) => (passed += count) > clipped),
    )
  }
  const inputBlack = Math.min(255 - leastGap, firstKept(bins))
  return { inputBlack, inputWhite: Math.max(inputBlack + leastGap, 255 - firstKept(bins.toReversed())) }
}
