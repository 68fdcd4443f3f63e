/** Where a reader pauses, the longest pause first; each with how far from the even place a cut may stray for it. */
const pauses: [RegExp, number][] = [
  [/(?<=[.!?]["”’)]*)\s+/g, 0.45],
  [/(?<=[:;—]["”’)]*)\s+/g, 0.45],
  [/(?<=,["”’)]*)\s+/g, 0.3],
  [/[ \n]+/g, 0.5],
]

/** A text in so many pieces of about one length, cut at its pauses. Null when it finds no such pieces that all fit. */
export function cutEvenly(text: string, count: number, fits: (piece: string) => boolean): string[] | null {
  const pieces: string[] = []
  let rest = text.trim()
  for (let left = count; left > 1; left--) {
    const even = rest.length / left
    const places = pauses.flatMap(([pause, stray]) =>
      Array.from(rest.matchAll(pause), ({ index }) => index)
        .filter((at) => Math.abs(at - even) <= even * stray)
        .sort((a, b) => Math.abs(a - even) - Math.abs(b - even)),
    )
    const place = places.find((at) => fits(rest.slice(0, at)) && (left > 2 || fits(rest.slice(at).trim())))
    if (place === undefined) return null
    pieces.push(rest.slice(0, place))
    rest = rest.slice(place).trim()
  }
  return [...pieces, rest]
}

/** Pieces of at most so many letters: between paragraphs where it can, else between sentences, else between words. */
export function splitTextByLength(
  text: string,
  limit = 300,
): { segments: string[]; slideCount: number; wasSplit: boolean } {
  if (text.length <= limit) return { segments: [text], slideCount: 1, wasSplit: false }
  const segments: string[] = []
  let rest = text.trim()
  while (rest.length > limit) {
    const window = rest.slice(0, limit)
    const sentenceEnd = [...window.matchAll(/[.!?](?=\s+[A-Z])/g)].at(-1)
    const places = [window.lastIndexOf('\n\n'), sentenceEnd ? sentenceEnd.index + 1 : window.lastIndexOf(' ')]
    const place = places.find((at) => at > limit * 0.3) ?? limit
    segments.push(rest.slice(0, place).trim())
    rest = rest.slice(place).trim()
  }
  if (rest) segments.push(rest)
  return { segments, slideCount: segments.length, wasSplit: segments.length > 1 }
}
