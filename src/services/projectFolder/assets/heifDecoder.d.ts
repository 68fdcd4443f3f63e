declare module 'libheif-js/libheif-wasm/libheif-bundle.mjs' {
  interface HeifImage {
    get_width(): number
    get_height(): number
    /** Fills `data` with RGBA bytes; answers null when the picture can't be decoded. */
    display(
      target: { width: number; height: number; data: Uint8ClampedArray },
      done: (target: object | null) => void,
    ): void
    free(): void
  }
  interface HeifLibrary {
    HeifDecoder: new () => { decode(bytes: Uint8Array): HeifImage[] }
  }
  const start: () => HeifLibrary | Promise<HeifLibrary>
  export default start
}
