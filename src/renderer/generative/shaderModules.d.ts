/** Made by `scripts/shaderModules.mjs` of the files in `shaders` and of the library's programs. */
declare module 'virtual:shader-modules' {
  const loaders: Record<string, (() => Promise<{ default: import('./ShaderPicture.ts').ShaderModule }>) | undefined>
  export default loaders
}
