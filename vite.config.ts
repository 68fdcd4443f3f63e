import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

export default defineConfig({
  plugins: [react()],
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
      onLog(level, log, report) {
        // Some packages name Node's modules for their own use in Node; in a page they never ask for them.
        if (!log.message.includes('externalized for browser compatibility')) report(level, log)
      },
    },
  },
  // harfbuzzjs awaits at top level, which only module workers can.
  worker: { format: 'es' },
})
