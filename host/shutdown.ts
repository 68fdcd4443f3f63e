import { afterAllChanges } from './files/pathOrder.ts'
import { pause } from './pause.ts'
import type { Win } from './shell/shell.ts'

/** In this order, whoever registered first. */
const teardownSteps = [
  'watcher',
  'shared-project probe',
  'module host',
  'collab relay',
  'encoder',
  'window',
  'update',
] as const
export type TeardownStep = (typeof teardownSteps)[number]

/** A recording that is cut off can't be played, an update that is cut off can't be started. */
const endless: ReadonlySet<TeardownStep> = new Set(['encoder', 'update'])
/** A program that doesn't end can't be started again either. */
export const stepWithinMs = 5000
export const flushWithinMs = 3000
const writeWithinMs = 10_000
/** A browser that doesn't end by itself is killed before. */
export const shellEndsWithinMs = 10_000
const flushScript = 'window.__heskFlushBeforeQuit ? window.__heskFlushBeforeQuit() : true'

/** The editor's page writes what is unsaved. One that hangs or crashed must not keep the program from ending. */
export async function flushEditor(win: Win | null): Promise<void> {
  if (win && !win.destroyed) await Promise.race([win.run(flushScript).catch(() => {}), pause(flushWithinMs)])
}

const stillSavingWithinMs = 10_000
const unsavedScript = 'window.__heskHasUnsavedWork?.() === true'
const stillSaving = 'Your latest changes have not been saved yet: saving takes unusually long.'

export interface Unsaved {
  /** In a sentence for the person. */
  text: string
  /** Resolves when everything is written after all. */
  written?: Promise<void>
}
const found = (text: string | null): Unsaved | null => (text ? { text } : null)

/**
 * When a person closes the window and can be asked: answers what is not written. A busy computer or a slow drive
 * outlasts the first wait, so silence counts as saved only when the page says that it holds nothing unsaved.
 */
export async function flushBeforeClosing(win: Win): Promise<Unsaved | null> {
  if (win.destroyed) return null
  const flushing = win.run(flushScript)
  const flushed = flushing.then(
    (answer) => (typeof answer === 'string' ? answer : null),
    () => null,
  )
  const answer = await Promise.race([flushed, pause(flushWithinMs)])
  if (answer !== undefined) return found(answer)
  const settled = win.run(unsavedScript).then(
    (hasUnsaved) => (hasUnsaved ? flushed : null),
    () => null,
  )
  const late = await Promise.race([flushed, settled, pause(stillSavingWithinMs)])
  if (late !== undefined) return found(late)
  const written = new Promise<void>((resolve) => {
    const finish = async () => {
      // Somebody may have gone on working meanwhile.
      if (typeof (await flushing) !== 'string' && !(await win.run(unsavedScript))) resolve()
    }
    finish().catch(() => {})
  })
  return { text: stillSaving, written }
}

const giveUpWithinMs = 1000
const giveUpScript = 'window.__heskGiveUpUnsaved?.()'

/** The person closes and loses changes knowingly: the next start must not warn of them. */
export async function giveUpUnsaved(win: Win): Promise<void> {
  await Promise.race([win.run(giveUpScript).catch(() => {}), pause(giveUpWithinMs)])
}

/** A page that ran out of time may have handed its files over already, and a slow drive still takes them. */
export async function finishWrites(): Promise<void> {
  await Promise.race([afterAllChanges(), pause(writeWithinMs)])
}

async function endInTime(step: TeardownStep, close: () => unknown): Promise<void> {
  const closing = Promise.resolve(close())
  const late = new Promise<never>((_, reject) => {
    if (!endless.has(step)) setTimeout(() => reject(new Error('It took too long')), stepWithinMs).unref()
  })
  await Promise.race([closing, late])
}

export function createTeardown() {
  const closings = new Map<TeardownStep, (() => unknown)[]>()
  return {
    add: (step: TeardownStep, close: () => unknown): void => {
      closings.set(step, [...(closings.get(step) ?? []), close])
    },
    async run(): Promise<void> {
      for (const step of teardownSteps) {
        for (const close of closings.get(step) ?? []) {
          try {
            await endInTime(step, close)
          } catch (error) {
            console.error(`[quit] ${step} teardown failed`, error)
          }
        }
      }
    },
  }
}
