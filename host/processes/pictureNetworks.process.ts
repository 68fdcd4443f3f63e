import { setPriority } from 'node:os'
import { createPictureNetworks, type PictureNetworks } from '../ai/pictureNetworks.ts'

// What is on air goes first.
setPriority(10)
const networks = createPictureNetworks((progress) => process.send?.({ progress }))

process.on('message', ({ id, name, values }: { id: number; name: keyof PictureNetworks; values: unknown[] }) => {
  const work = networks[name] as (...values: unknown[]) => Promise<unknown>
  work(...values).then(
    (value) => process.send?.({ id, value }),
    (error: unknown) => process.send?.({ id, error: (error as Error).message }),
  )
})
process.on('disconnect', () => process.exit())
