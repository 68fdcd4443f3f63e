const size = { width: 96, height: 54 }
const stripHeight = 12
const stampBits = 24

/** What the stand-in for a guest sends, whole each time. */
export interface GuestPicture {
  width: number
  height: number
  /** Red, green, blue and opacity of each point. */
  pixels: Uint8Array
}

/** A colour of the guest's own, over the clock's low bits as light and dark fields, the highest first. */
export function drawGuest(context: CanvasRenderingContext2D, hue: number, now = Date.now()): GuestPicture {
  const { width, height } = size
  Object.assign(context.canvas, size)
  context.fillStyle = `hsl(${hue} 70% 50%)`
  context.fillRect(0, 0, width, height)
  for (let bit = 0; bit < stampBits; bit++) {
    context.fillStyle = (now >> (stampBits - 1 - bit)) & 1 ? 'white' : 'black'
    context.fillRect((bit * width) / stampBits, height - stripHeight, width / stampBits, stripHeight)
  }
  return { ...size, pixels: new Uint8Array(context.getImageData(0, 0, width, height).data) }
}

export function showGuest(context: CanvasRenderingContext2D, { width, height, pixels }: GuestPicture): void {
  Object.assign(context.canvas, { width, height })
  context.putImageData(new ImageData(new Uint8ClampedArray(pixels), width, height), 0, 0)
}

/** The channel on which a guest in this place of a session is heard. */
export const guestChannel = (session: string, slot: string): string => `${session}/${slot}`
