import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['{bridge,host,src,scripts}/**/*.test.ts'],
    environment: 'node',
  },
})
