type Easing = (progress: number) => number

const back = 1.70158
const bounds = (ease: Easing): Easing => {
  return (progress) => (progress <= 0 ? 0 : progress >= 1 ? 1 : ease(progress))
}

/** How a movement runs from 0 to 1. All begin and end exactly there; some go past the end on their way. */
const easings = {
  linear: (t) => t,
  /** Stays at the start until the very end. */
  step: () => 0,
  easeInQuad: (t) => t ** 2,
  easeOutQuad: (t) => 1 - (1 - t) ** 2,
  easeInOutQuad: (t) => (t < 0.5 ? 2 * t ** 2 : 1 - (2 - 2 * t) ** 2 / 2),
  easeInCubic: (t) => t ** 3,
  easeOutCubic: (t) => 1 - (1 - t) ** 3,
  easeInOutCubic: (t) => (t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2),
  easeInOutSine: (t) => (1 - Math.cos(Math.PI * t)) / 2,
  easeOutQuint: (t) => 1 - (1 - t) ** 5,
  easeInBack: (t) => (back + 1) * t ** 3 - back * t ** 2,
  easeOutBack: (t) => 1 + (back + 1) * (t - 1) ** 3 + back * (t - 1) ** 2,
  springOut: (t) => 1 - Math.exp(-7 * t) * (1 + 7 * t) * (1 - t),
} satisfies Record<string, Easing>

export type EasingName = keyof typeof easings
export const easingTable: Readonly<Record<EasingName, Easing>> = Object.fromEntries(
  Object.entries(easings).map(([name, ease]) => [name, bounds(ease)]),
) as Record<EasingName, Easing>

export const isEasingName = (name: unknown): name is EasingName =>
  typeof name === 'string' && Object.hasOwn(easingTable, name)

/** A name that is not in the table moves evenly. */
export const easingOf = (name: unknown): Easing => easingTable[isEasingName(name) ? name : 'linear']
