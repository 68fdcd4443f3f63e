import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { characterMaps } from './scripts/characterMaps.mjs'
import { firstFrame } from './scripts/firstFrame.mjs'
import { pageScripts } from './scripts/pageScripts.mjs'
import { pageChunks } from './scripts/pageChunks.mjs'
import { shaderModules } from './scripts/shaderModules.mjs'

export default defineConfig({
  plugins: [react(), firstFrame(), shaderModules(), pageScripts(), characterMaps()],
  build: {
    outDir: '.build/pages',
    emptyOutDir: false,
    manifest: true,
    target: 'esnext',
    // Readable traces in crash logs are worth more than a smaller file that never crosses a network.
    minify: false,
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: Infinity,
    rolldownOptions: {
      output: { codeSplitting: { groups: pageChunks() }, comments: { jsdoc: false, annotation: false } },
      onLog(level, log, report) {
        // Some packages name Node's modules for their own use in Node; in a page they never ask for them.
        if (log.message.includes('externalized for browser compatibility')) return
        // Hints for a compiler that isn't used here.
        if (log.code === 'MODULE_LEVEL_DIRECTIVE' && log.id?.includes('node_modules')) return
        // What is imported when wanted may already have come with the first screen.
        if (log.code !== 'INEFFECTIVE_DYNAMIC_IMPORT') report(level, log)
      },
    },
  },
  // harfbuzzjs awaits at top level, which only module workers can.
  worker: { format: 'es' },
})
