const originals = new Map<string, string>()

/** `ids`: from the layers of a slide to those of its copy. */
export function noteLayerCopies(ids: ReadonlyMap<string, string>): void {
  for (const [id, copyId] of ids) originals.set(copyId, originalLayerId(id))
}

/** The layer that this one was copied from with its slide, while the program runs; else itself. */
export const originalLayerId = (id: string): string => originals.get(id) ?? id
