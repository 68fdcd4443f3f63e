/** Four letters as one number, the first in its lowest byte. */
const fourCC = (letters: string) =>
  Array.from(letters).reduce((sum, letter, at) => sum + letter.charCodeAt(0) * 256 ** at, 0)

export const fourCCs = {
  UYVY: fourCC('UYVY'),
  BGRA: fourCC('BGRA'),
  BGRX: fourCC('BGRX'),
  JPEG: fourCC('JPEG'),
  planarFloat: fourCC('FLTp'),
}
