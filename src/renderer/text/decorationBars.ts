interface Decoration {
  underline?: boolean
  strikethrough?: boolean
}

/** The lines below and through letters of a size, counted downwards from their baseline. */
export function decorationBars(
  { underline, strikethrough }: Decoration,
  size: number,
): { y: number; height: number }[] {
  const height = Math.max(1, size * 0.06)
  return [...(underline ? [{ y: size * 0.12, height }] : []), ...(strikethrough ? [{ y: -size * 0.3, height }] : [])]
}
