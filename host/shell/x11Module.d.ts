/** The few calls that the host makes of this untyped package. */
declare module 'x11' {
  export interface XEvent {
    name: string
    keycode: number
    buttons: number
  }
  type Answer<T> = (error: Error | null, answer: T) => void
  export interface XClient {
    InternAtom(onlyIfThere: boolean, name: string, answer: Answer<number>): void
    GetProperty(
      remove: 0 | 1,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      answer: Answer<{ data: Buffer }>,
    ): void
    ChangeProperty(mode: 0, window: number, name: number, type: number, bits: 8 | 32, data: Buffer): void
    DeleteProperty(window: number, name: number): void
    QueryTree(window: number, answer: Answer<{ children: number[] }>): void
    AllocID(): number
    CreateWindow(
      id: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      border: 0,
      depth: 0,
      kind: 1,
      visual: 0,
      values: { backgroundPixel: number },
    ): void
    ChangeWindowAttributes(window: number, values: { backgroundPixel: number }): void
    RaiseWindow(window: number): void
    MapWindow(window: number): void
    UnmapWindow(window: number): void
    SendEvent(window: number, propagate: 0, mask: number, event: Buffer): void
    GetKeyboardMapping(first: number, count: number, answer: Answer<number[][]>): void
    GrabKey(
      window: number,
      ownerEvents: 0,
      modifiers: number,
      key: number,
      pointerMode: 1,
      keyboardMode: 1,
      answer?: Answer<void>,
    ): void
    UngrabKey(window: number, key: number, modifiers: number): void
    on(event: 'event', listener: (event: XEvent) => void): void
    on(event: 'error' | 'end', listener: (error?: Error) => void): void
    terminate(): void
  }
  export interface XDisplay {
    client: XClient
    screen: { root: number }[]
    min_keycode: number
    max_keycode: number
  }
  const x11: { createClient(answer: (error: Error | null, display: XDisplay) => void): void }
  export default x11
}
