import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { outdatedPackages, packagesStamp } from './prepare.mjs'
import { countReport } from './runTests.mjs'

it('finds packages that are missing or have another version, but not those of other platforms', () => {
  const wanted = {
    '': { version: '1.0.0' },
    'node_modules/same': { version: '1.0.0' },
    'node_modules/old': { version: '2.0.0' },
    'node_modules/missing': { version: '1.0.0' },
    'node_modules/forgotten': { version: '1.0.0', extraneous: true },
    'node_modules/other-platform': { version: '1.0.0', optional: true },
  }
  const installed: Record<string, string> = { 'node_modules/same': '1.0.0', 'node_modules/old': '1.0.0' }
  const outdated = outdatedPackages(wanted, (path: string) => installed[path])
  expect(outdated).toEqual(['node_modules/old', 'node_modules/missing'])
})

it('asks the packages again after one was removed or the lock file changed', () => {
  const folder = mkdtempSync(join(tmpdir(), 'packages-'))
  const lock = join(folder, 'package-lock.json')
  const scope = join(folder, 'node_modules/@scope')
  const early = new Date(2020, 1, 1)
  mkdirSync(join(scope, 'one'), { recursive: true })
  writeFileSync(lock, '{}')
  for (const path of [lock, scope, join(folder, 'node_modules')]) utimesSync(path, early, early)
  const stamps = [packagesStamp(folder)]
  expect(packagesStamp(folder)).toBe(stamps[0])
  rmSync(join(scope, 'one'), { recursive: true })
  stamps.push(packagesStamp(folder))
  writeFileSync(lock, '{ }')
  stamps.push(packagesStamp(folder))
  rmSync(folder, { recursive: true })
  expect(new Set(stamps).size).toBe(3)
})

it.each([
  [{ numPassedTests: 3, numFailedTests: 0, testResults: [] }, true, { passed: 3, failed: 0 }],
  [
    { numPassedTests: 3, numFailedTests: 0, testResults: [{ status: 'failed', assertionResults: [] }] },
    false,
    { passed: 3, failed: 1 },
  ],
  [{ numPassedTests: 3, numFailedTests: 0, testResults: [] }, false, { passed: 3, failed: 1 }],
  [null, false, { passed: 0, failed: 1 }],
])('never counts a broken run as a success', (report, ok, counts) => {
  expect(countReport(report, ok)).toEqual(counts)
})
