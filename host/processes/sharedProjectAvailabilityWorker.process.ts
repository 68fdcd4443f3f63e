import * as files from 'node:fs/promises'
import type { ProbeRequest } from '../probeProcess.ts'
import { canWriteInto } from '../writeProbe.ts'

const probes = {
  availability: (path: string) => files.stat(path).then((entry) => entry.isDirectory()),
  writability: canWriteInto,
}

process.title = 'shared-project-availability'
process.on('message', ({ requestId, roots, kind }: ProbeRequest) => {
  if (!Array.isArray(roots)) return
  const probe = kind === 'writability' ? probes.writability : probes.availability
  for (const { id, path } of roots) {
    const answer = (available: boolean) => process.send?.({ requestId, id, available }, undefined, undefined, () => {})
    probe(path).then(answer, () => answer(false))
  }
})
process.on('disconnect', () => process.exit())
process.send?.({ ready: true })
