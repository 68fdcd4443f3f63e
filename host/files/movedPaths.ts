import { isPathUnderRoot, normalizeAssetPath } from '../pathContainment.ts'

/** The renames of this run. A screen goes on asking for media at the place where they lay when its slide was shown. */
export class MovedPaths {
  private readonly moves: { from: string; to: string }[] = []

  note(from: string, to: string): void {
    this.moves.push({ from: normalizeAssetPath(from), to: normalizeAssetPath(to) })
  }
  /** Where what lay there lies now. */
  follow(path: string): string {
    return this.moves.reduce(
      (place, { from, to }) => (isPathUnderRoot(place, from) ? to + place.slice(from.length) : place),
      path,
    )
  }
}
