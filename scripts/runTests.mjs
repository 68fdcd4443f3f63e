import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join, relative } from 'node:path'
import { build } from './build.mjs'
import { collect, runChecks } from './check.mjs'
import { root } from './prepare.mjs'

const results = join(root, 'test-results')
const limitMs = 82 * 60_000

/**
 * Stages come one after the other. Within a stage the lanes run side by side, and what stands in a lane in its order.
 * The later stages open browsers, which need the machine for themselves.
 */
const stages = [[['check'], ['unit']], [['shell'], ['pixels']], [['road']]]

const seconds = (startedAt) => `${Math.round((performance.now() - startedAt) / 1000)} s`

function readReport(path) {
  try {
    return JSON.parse(readFileSync(path, 'utf8'))
  } catch {
    return null
  }
}

/** A file that could not even be loaded has no failed test, but it must not count as a success. */
export function countReport(report, ok) {
  const brokenFiles = (report?.testResults ?? []).filter(
    (file) => file.status === 'failed' && !file.assertionResults.some((test) => test.status === 'failed'),
  ).length
  const failed = (report?.numFailedTests ?? 0) + brokenFiles
  return { passed: report?.numPassedTests ?? 0, failed: failed || (ok ? 0 : 1) }
}

/** Passed tests are of no interest where others failed. */
const withoutPassed = (output) =>
  output
    .split('\n')
    .filter((line) => !/^\s*✓/.test(line))
    .join('\n')
    .trim()

async function runProject(name, running) {
  const reportPath = join(results, `${name}.json`)
  const { ok, output } = await collect(
    `vitest run --project ${name} --passWithNoTests --silent=passed-only --reporter=default --reporter=json --outputFile.json="${reportPath}"`,
    { env: { ...process.env, NO_COLOR: '1', FORCE_COLOR: undefined }, onStart: (child) => running.add(child) },
  )
  return { ...countReport(readReport(reportPath), ok), output: withoutPassed(output) }
}

function endAll(running) {
  for (const child of running) {
    if (child.exitCode !== null) continue
    try {
      if (process.platform === 'win32') child.kill()
      else process.kill(-child.pid, 'SIGKILL')
    } catch {
      // It has just ended by itself.
    }
  }
}

async function runOne(name, running) {
  const startedAt = performance.now()
  const result = name === 'check' ? await runChecks() : await runProject(name, running)
  const words = result.failed ? `${result.failed} failed, ${result.passed} passed` : `${result.passed} passed`
  console.log(`${result.failed ? '✗' : '✓'} ${name}: ${words} (${seconds(startedAt)})`)
  if (result.failed) console.log(`\n${result.output}\n`)
  return result
}

export async function runTests() {
  rmSync(results, { recursive: true, force: true })
  mkdirSync(results, { recursive: true })
  const running = new Set()
  const stop = () => endAll(running)
  let isLate = false
  const limit = setTimeout(() => {
    console.log(`The tests took more than ${limitMs / 60_000} minutes and were ended.`)
    isLate = true
    stop()
  }, limitMs)
  for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => (stop(), process.exit(1)))

  const all = []
  const built = await build().then(
    () => true,
    (error) => {
      console.log(`✗ build\n${error.message}`)
      all.push({ passed: 0, failed: 1 })
      return false
    },
  )
  const runLane = async (lane) => {
    for (const name of lane) all.push(isLate ? { passed: 0, failed: 1 } : await runOne(name, running))
  }
  for (const lanes of built ? stages : stages.slice(0, 1)) {
    console.log(`Running ${lanes.flat().join(', ')} …`)
    await Promise.all(lanes.map(runLane))
  }
  clearTimeout(limit)
  const sum = (key) => all.reduce((total, result) => total + result[key], 0)
  if (sum('failed'))
    console.log(`Pictures and logs of failed runs are in ${relative(process.cwd(), results) || results}.`)
  console.log(`${sum('passed')} passed, ${sum('failed')} failed`)
  process.exitCode = sum('failed') ? 1 : 0
}
