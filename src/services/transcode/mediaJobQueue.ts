export interface MediaJobFacts {
  kind: string
  sourceHash: string
  /** "next" goes before all that are "background". */
  priority: 'next' | 'background'
}
interface Waiting {
  facts: MediaJobFacts
  start: () => Promise<unknown>
}

const results = new Map<string, Promise<unknown>>()
const waiting: Waiting[] = []
let isWorking = false

async function work(): Promise<void> {
  isWorking = true
  while (waiting.length) {
    const urgent = waiting.findIndex(({ facts }) => facts.priority === 'next')
    await waiting.splice(Math.max(0, urgent), 1)[0]!.start()
  }
  isWorking = false
}

/** One job at a time. Who asks for a key that waits or runs gets the answer of that job. */
export function runMediaJob<T>(key: string, facts: MediaJobFacts, run: () => Promise<T>): Promise<T> {
  const known = results.get(key) as Promise<T> | undefined
  if (known) return known
  const result = new Promise<T>((resolve, reject) => {
    waiting.push({ facts, start: () => Promise.resolve().then(run).then(resolve, reject) })
  }).finally(() => results.delete(key))
  results.set(key, result)
  if (!isWorking) void work()
  return result
}
