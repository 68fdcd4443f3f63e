import { register } from 'node:module'
import { isMainThread } from 'node:worker_threads'

if (isMainThread) register(import.meta.url)

/** Pages import the addresses of fonts and pictures ("…?url"), which only their own build understands. */
export const load = (url, context, next) =>
  url.endsWith('?url')
    ? { format: 'module', source: `export default ${JSON.stringify(url.slice(0, -4))}`, shortCircuit: true }
    : next(url, context)
