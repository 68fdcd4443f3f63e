import { once } from 'node:events'
import { createRequire } from 'node:module'
import { dirname } from 'node:path'
import { Worker } from 'node:worker_threads'
import { desktopApi } from '../bridge/contract.ts'
import type { Host } from './host.ts'

const mostSuggestions = 6
const longestWord = 24

/** Guessing at a long word takes up to a second, in which the host could send no slide. */
const speller = `
  const { parentPort, workerData } = require('node:worker_threads')
  const read = (name) => require('node:fs').readFileSync(require('node:path').join(workerData.dictionary, name))
  const spell = require(workerData.nspell)(read('index.aff'), read('index.dic'))
  parentPort.on('message', (word) => parentPort.postMessage(spell.correct(word) ? [] : spell.suggest(word)))`

function startSpeller(): Worker {
  const { resolve } = createRequire(import.meta.url)
  const workerData = { nspell: resolve('nspell'), dictionary: dirname(resolve('dictionary-en')) }
  const worker = new Worker(speller, { eval: true, workerData, execArgv: [] })
  worker.unref()
  return worker
}

/** The browser brings no dictionary, and tells nobody what it would suggest. */
export function registerSpelling({ router }: Pick<Host, 'router'>): void {
  let worker: Worker | undefined
  let turn: Promise<unknown> = Promise.resolve()
  const ask = async (word: string): Promise<string[]> => {
    worker ??= startSpeller()
    worker.postMessage(word)
    const [suggestions] = (await once(worker, 'message')) as [string[]]
    return suggestions.slice(0, mostSuggestions)
  }
  const giveUp = (error: unknown) => {
    console.warn('[spelling]', error)
    worker = undefined
    return []
  }
  router.handle(desktopApi.suggestSpellings, (_from, word) => {
    if (typeof word !== 'string' || word.length > longestWord) return []
    const answer = turn.then(() => ask(word)).catch(giveUp)
    turn = answer
    return answer
  })
}
