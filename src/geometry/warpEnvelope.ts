/** The envelope that bends nothing: sixteen control points, row by row, as fractions of the box. */
export const restWarpEnvelope: readonly number[] = Object.freeze(
  Array.from({ length: 16 }, (_, point) => [(point % 4) / 3, Math.floor(point / 4) / 3]).flat(),
)
