/** Two slides, one in front of the other. */
const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 56 56">
<rect width="56" height="56" rx="13" fill="#2570d4"/>
<rect x="18" y="13" width="27" height="19" rx="3" fill="#fff" opacity="0.45"/>
<rect x="11" y="22" width="29" height="21" rx="3" fill="#fff"/>
<rect x="16" y="28" width="19" height="3" rx="1.5" fill="#2570d4"/>
<rect x="16" y="34" width="12" height="3" rx="1.5" fill="#2570d4" opacity="0.6"/>
</svg>`

/** The browser gives a window the icon of its page. */
export const programIconAddress = `data:image/svg+xml,${encodeURIComponent(drawing)}`

const sizes = [32, 128]
async function drawIcon(size: number): Promise<Buffer> {
  const { default: sharp } = await import('sharp')
  const rgba = await sharp(Buffer.from(drawing), { density: 300 }).resize(size, size).ensureAlpha().raw().toBuffer()
  const words = Buffer.alloc(8 + rgba.length)
  for (const at of [0, 4]) words.writeUInt32LE(size, at)
  for (let at = 0; at < rgba.length; at += 4)
    words.set([rgba[at + 2]!, rgba[at + 1]!, rgba[at]!, rgba[at + 3]!], 8 + at)
  return words
}

let drawn: Promise<Buffer> | undefined
/** As an X window manager wants it: for each size its width, its height and a word for each pixel. */
export const programIconWords = (): Promise<Buffer> =>
  (drawn ??= Promise.all(sizes.map(drawIcon)).then((icons) => Buffer.concat(icons)))
