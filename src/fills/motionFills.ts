import type { Fill, GenerativeRecipe } from './fill.ts'

/** Only a Motion fill has one. */
export const recipeOf = ({ type, video }: Pick<Fill, 'type' | 'video'>): GenerativeRecipe | undefined =>
  type === 'video' && video?.source?.kind === 'generative' ? video.source.recipe : undefined

/** One marker freezes the whole layer: the seconds of the lowest shown row that has one. */
export const stackStillTime = (fills: readonly Fill[]): number | undefined =>
  fills
    .filter(({ visible }) => visible)
    .map((fill) => (recipeOf(fill)?.still ?? fill.warp?.still ?? fill.effect?.still)?.t)
    .find(Number.isFinite)

const moving = <Settings extends { still?: unknown }>({ still: _frozen, ...rest }: Settings) => rest

/** The fill without the markers that freeze it; the same one when it has none. */
export function stripStillFrames(fill: Fill): Fill {
  const { video, warp, effect } = fill
  const recipe = recipeOf(fill)
  if (!recipe?.still && !warp?.still && !effect?.still) return fill
  return {
    ...fill,
    ...(recipe && { video: { ...video, source: { kind: 'generative', recipe: moving(recipe) } } }),
    ...(warp && { warp: moving(warp) }),
    ...(effect && { effect: moving(effect) }),
  }
}
