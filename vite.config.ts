import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

export default defineConfig({
  plugins: [react()],
  build: {
    outDir: '.build/pages',
    emptyOutDir: true,
    manifest: true,
    target: 'esnext',
    // Readable traces in crash logs are worth more than a smaller file that never crosses a network.
    minify: false,
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: Infinity,
  },
  // harfbuzzjs awaits at top level, which only module workers can.
  worker: { format: 'es' },
})
