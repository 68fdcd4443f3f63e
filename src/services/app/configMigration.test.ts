import { afterEach, expect, it, vi } from 'vitest'
import { runConfigMigration } from './configMigration.ts'

afterEach(() => vi.unstubAllGlobals())

it('moves sign-in records out of reach, and tries again what the host refused', async () => {
  const stored = new Map([
    ['vty_auth_state', '{"token":"t","expires_at":5,"user":{"id":"u"},"more":1}'],
    ['gdrive_auth', '{"token":"g"}'],
    ['dropbox_auth_state', '{"damaged'],
  ])
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
    removeItem: (key: string) => void stored.delete(key),
  })
  let secrets: Record<string, unknown> = {}
  let isRefusing = true
  const write = vi.fn(async (data: Record<string, unknown>) => {
    if (isRefusing && 'google_drive' in data) throw new Error('disk full')
    secrets = data
  })
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, secrets: { read: async () => secrets, write } })
  const failed = vi.spyOn(console, 'error').mockImplementation(() => {})
  await runConfigMigration()
  expect(secrets).toEqual({ auth: { token: 't', expires_at: 5, user: { id: 'u' } } })
  expect(stored.has('vty_auth_state')).toBe(false)
  expect(stored.has('gdrive_auth')).toBe(true)
  expect(failed).toHaveBeenCalledTimes(1)
  isRefusing = false
  await runConfigMigration()
  expect(secrets).toMatchObject({ google_drive: { token: 'g' } })
  expect(stored.has('gdrive_auth')).toBe(false)
  write.mockClear()
  await runConfigMigration()
  expect(write).not.toHaveBeenCalled()
})
