declare module 'wawoff2/decompress.js' {
  const decompress: (file: Uint8Array) => Promise<Uint8Array>
  export default decompress
}
