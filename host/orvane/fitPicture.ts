import type { Rect, Win } from '../shell/shell.ts'

/** The size asked for is that of the picture; with the window's frame it would get bars. */
export async function fitPicture(win: Win, { width, height }: Pick<Rect, 'width' | 'height'>): Promise<void> {
  const [innerWidth = 0, innerHeight = 0] = ((await win.run('[innerWidth, innerHeight]')) ?? []) as number[]
  if (!innerWidth || !innerHeight || (innerWidth === width && innerHeight === height)) return
  const outer = await win.bounds()
  await win.setBounds({ width: outer.width + width - innerWidth, height: outer.height + height - innerHeight })
}
