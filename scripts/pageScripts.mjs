import { build } from 'vite'

/**
 * `import text from './module.ts?script=Name'` gives the module with all that it imports as the text of one classic
 * script, which leaves its exports in the variable `Name`: for pages that the program writes.
 */
export const pageScripts = () => ({
  name: 'page-scripts',
  enforce: 'pre',
  async load(id) {
    const [, entry, name] = /^(.*)\?script=(\w+)$/.exec(id) ?? []
    if (!entry) return null
    const lib = { entry, name, formats: ['iife'] }
    const options = { lib, write: false, minify: true, target: 'es2022' }
    const [{ output }] = await build({ configFile: false, publicDir: false, logLevel: 'error', build: options })
    return `export default ${JSON.stringify(output[0].code)}`
  },
})
