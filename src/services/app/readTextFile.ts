/** In which older programs of Windows write, by the language of the computer. */
const latinEncodings: Record<string, string> = {
  'windows-1250': 'bs cs hr hu pl ro sk sl sq',
  'windows-1254': 'az tr',
  'windows-1257': 'et lt lv',
  'windows-1258': 'vi',
}
const otherEncodings: Record<string, string> = {
  'windows-1253': 'el',
  'windows-1255': 'he',
  'windows-1256': 'ar fa ur',
  // Nearly every word has several marks.
  'windows-1258': 'vi',
  'windows-874': 'th',
  'euc-kr': 'ko',
  big5: 'zh-hk zh-tw',
  gb18030: 'zh',
  shift_jis: 'ja',
}
function encodingOf(language: string, encodings: Record<string, string>): string | undefined {
  const codes = [language.toLowerCase(), language.toLowerCase().split('-')[0]!]
  const found = codes.flatMap((code) =>
    Object.keys(encodings).find((name) => encodings[name]!.split(' ').includes(code)),
  )
  return found.find(Boolean)
}

/** A text in an alphabet of its own has hardly any other letters; in Latin ones few have marks. */
function guessEncoding(bytes: Uint8Array, language: string): string {
  let [ascii, others] = [0, 0]
  for (const byte of bytes) {
    if (byte >= 0xc0) others++
    else if ((byte | 0x20) >= 0x61 && (byte | 0x20) <= 0x7a) ascii++
  }
  const isOwnAlphabet = others > 2 && others > ascii / 2
  return isOwnAlphabet
    ? (encodingOf(language, otherEncodings) ?? 'windows-1251')
    : (encodingOf(language, latinEncodings) ?? 'windows-1252')
}

const count = (text: string, letter: RegExp) => text.match(letter)?.length ?? 0

/** Files of older programs, and tables of a spreadsheet, are not UTF-8. */
export async function readTextFile(file: Blob, language = globalThis.navigator?.language ?? ''): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  const [first, second] = bytes
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    // A few damaged letters don't make it another encoding.
    const text = new TextDecoder().decode(bytes)
    const isDamaged = count(text, /[^\p{ASCII}\ufffd]/gu) > 4 * count(text, /\ufffd/g)
    return isDamaged ? text : new TextDecoder(guessEncoding(bytes, language)).decode(bytes)
  }
}
