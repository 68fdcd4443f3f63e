import koffi from 'koffi'

/** An X desktop as somebody before it has it: real key presses, and the pixels that are really shown. */
export function openXScreen() {
  const [x11, xtest] = [koffi.load('libX11.so.6'), koffi.load('libXtst.so.6')]
  const display = x11.func('void *XOpenDisplay(const char *)')(null)
  const root = x11.func('unsigned long XDefaultRootWindow(void *)')(display)
  const getImage = x11.func(
    'void *XGetImage(void *, unsigned long, int, int, unsigned int, unsigned int, unsigned long, int)',
  )
  const getPixel = x11.func('unsigned long XGetPixel(void *, int, int)')
  const destroyImage = x11.func('int XDestroyImage(void *)')
  const flush = x11.func('int XFlush(void *)')
  const codeOf = x11.func('unsigned char XKeysymToKeycode(void *, unsigned long)')
  const fakeKey = xtest.func('int XTestFakeKeyEvent(void *, unsigned int, int, unsigned long)')
  const [allPlanes, zPixmap, rightArrow] = [0xffffffff, 2, 0xff53]
  return {
    pixelAt(x: number, y: number): number {
      const image = getImage(display, root, x, y, 1, 1, allPlanes, zPixmap)
      const pixel = Number(getPixel(image, 0, 0))
      destroyImage(image)
      return pixel
    },
    pressRight(): void {
      for (const isDown of [1, 0]) fakeKey(display, codeOf(display, rightArrow), isDown, 0)
      flush(display)
    },
  }
}
