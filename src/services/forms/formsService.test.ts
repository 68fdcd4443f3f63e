import { afterEach, expect, it, vi } from 'vitest'

/** The service of a window that has just started, beside a forms file with this text. */
async function startWith(text: string | null) {
  const disk = { text, isOutOfReach: false }
  vi.resetModules()
  vi.doMock('../app/settingsFiles.ts', () => ({
    readSettingsFile: async () => {
      if (disk.isOutOfReach) throw new Error('out of reach')
      return disk.text === null ? null : new TextEncoder().encode(disk.text)
    },
    writeSettingsFile: async (_name: string, value: object) => void (disk.text = JSON.stringify(value)),
    settingsPathOf: async (name: string) => name,
  }))
  return { disk, ...(await import('./formsService.ts')) }
}
afterEach(() => vi.restoreAllMocks())

it('loses no change of several at once, nor the answers that wait', async () => {
  const { disk, createEmptyForm, createForm, updateForm, deleteForm } = await startWith('{"forms":[],"pending":[1]}')
  const [first, second] = [createEmptyForm(), createEmptyForm()]
  await Promise.all([
    createForm(first),
    createForm(second),
    createForm(second),
    updateForm(second.id, { ...second, name: 'Prayer' }),
    deleteForm(first.id),
  ])
  expect(JSON.parse(disk.text!)).toMatchObject({ forms: [{ id: second.id, name: 'Prayer' }], pending: [1] })
})

it.each(['{"forms":', '{"forms":{}}', '{"forms":[null]}'])('never replaces the damaged file %s', async (text) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { disk, loadFormsRegistry, createForm, createEmptyForm } = await startWith(text)
  expect(await loadFormsRegistry()).toEqual({ forms: [], pending: [] })
  await expect(createForm(createEmptyForm())).rejects.toThrow("can't be read")
  expect(disk.text).toBe(text)
})

it('puts answers for Planning Center aside once, and says when it could not', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const forms = [{ id: 'f', name: 'Visit', fields: [], destination: { kind: 'pco', formId: '1', formName: 'Visit' } }]
  const { disk, keepPendingSubmissions } = await startWith(JSON.stringify({ forms, pending: [] }))
  const answers = [{ formId: 'f', submittedAt: 1 }, { formId: 'other' }]
  disk.isOutOfReach = true
  await expect(keepPendingSubmissions(answers)).rejects.toThrow("can't be read")
  disk.isOutOfReach = false
  await Promise.all([keepPendingSubmissions(answers), keepPendingSubmissions(answers)])
  expect(JSON.parse(disk.text!)).toEqual({ forms, pending: [answers[0]] })
})
