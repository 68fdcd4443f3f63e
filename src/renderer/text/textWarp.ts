import { resolveTextWarp, type TextWarp, type WarpMap } from '../../geometry/warp.ts'

export type { WarpMap }

export const warpOf = (warp: unknown, width: number, height: number): WarpMap | null =>
  resolveTextWarp(warp as TextWarp | undefined, height ? width / height : 1)
