/** Maps a point of the layer's box, in units of the box, to where the warp takes it. */
export type WarpMap = (u: number, v: number) => [x: number, y: number]

/** Set by the owner of the warp mesh. Until then texts are drawn and outlined unwarped. */
export const textWarpPort: { resolve(warp: unknown, aspect: number): WarpMap | null } = { resolve: () => null }

export const warpOf = (warp: unknown, width: number, height: number): WarpMap | null =>
  warp ? textWarpPort.resolve(warp, height ? width / height : 1) : null
