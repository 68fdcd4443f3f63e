import sharp from 'sharp'

export type Box = [x: number, y: number, width: number, height: number]
export type Pixel = [red: number, green: number, blue: number]
type Some<T> = T | Promise<T>

/** What was on a window or display at one moment. Boxes are given in the units of a slide, 1920 wide, unless said otherwise. */
export class Picture {
  atMs = 0

  constructor(
    readonly width: number,
    readonly height: number,
    private readonly data: Uint8Array,
    readonly png: Buffer,
  ) {}

  static async read(png: Buffer): Promise<Picture> {
    const { data, info } = await sharp(png)
      .removeAlpha()
      .toColourspace('srgb')
      .raw()
      .toBuffer({ resolveWithObject: true })
    return new Picture(info.width, info.height, data, png)
  }

  at(x: number, y: number): Pixel {
    const start = (Math.floor(y) * this.width + Math.floor(x)) * 3
    return [this.data[start]!, this.data[start + 1]!, this.data[start + 2]!]
  }

  /** Every pixel, with whether it lies in the box. */
  private *pixels(box?: Box, unitsWide = 1920): Generator<{ light: number; inside: boolean }> {
    const scale = this.width / unitsWide
    const [left, top, width, height] = (box ?? [0, 0, this.width / scale, this.height / scale]).map((n) => n * scale)
    for (let index = 0; index < this.width * this.height; index++) {
      const [x, y] = [index % this.width, Math.floor(index / this.width)]
      const inside = x >= left! - 1 && x <= left! + width! && y >= top! - 1 && y <= top! + height!
      const light = Math.max(this.data[index * 3]!, this.data[index * 3 + 1]!, this.data[index * 3 + 2]!)
      yield { light, inside }
    }
  }

  /** Mean brightness of a box, from 0 to 1. */
  brightness(box?: Box, unitsWide?: number): number {
    let [sum, count] = [0, 0]
    for (const { light, inside } of this.pixels(box, unitsWide)) {
      if (!inside) continue
      sum += light
      count++
    }
    return count ? sum / count / 255 : 0
  }

  isBlack(): boolean {
    for (const { light } of this.pixels()) if (light > 8) return false
    return true
  }

  /** Something bright is in the box, and nothing outside it. */
  hasInkOnlyIn(box: Box, unitsWide?: number): boolean {
    let found = false
    for (const { light, inside } of this.pixels(box, unitsWide)) {
      if (light < 100) continue
      if (!inside) return false
      found = true
    }
    return found
  }

  /** The share of pixels that differ from another picture of the same size. */
  difference(other: Picture, tolerance = 8): number {
    if (other.width !== this.width || other.height !== this.height) return 1
    let changed = 0
    for (let start = 0; start < this.data.length; start += 3)
      if ([0, 1, 2].some((part) => Math.abs(this.data[start + part]! - other.data[start + part]!) > tolerance))
        changed++
    return (changed * 3) / this.data.length
  }
}

export const black = async (picture: Some<Picture>): Promise<boolean> => (await picture).isBlack()
export const inkOnlyIn = async (picture: Some<Picture>, box: Box): Promise<boolean> => (await picture).hasInkOnlyIn(box)

/** Brightness of a box as a share of that in a resting picture. */
export const litAgainst = (resting: Picture) => (picture: Picture, box: Box) =>
  picture.brightness(box) / Math.max(resting.brightness(box), 1e-6)

/** Milliseconds from the first change in a film to the last. */
export function changing(film: readonly Picture[]): number {
  const changes = film.filter((picture, index) => index > 0 && picture.difference(film[index - 1]!) > 0)
  return changes.length ? changes.at(-1)!.atMs - changes[0]!.atMs : 0
}

export const between = (value: number, low: number, high: number): boolean => value >= low && value <= high
