import { expect, it } from 'vitest'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { liveValues } from '../../services/liveValues.ts'
import { startOrvaneProvider } from './provider.ts'

it('keeps each message of the chat on its own line of the screens', () => {
  startOrvaneProvider()
  const lastLine = (text: string) => {
    useEditorStore.setState({ ovChatMessages: [{ id: text, from: 'Ben', text, at: 1 }] })
    return liveValues.scope().providers.get('orvane')!.variables.get('chat.line5')!.value
  }
  expect(lastLine('Amen\nto that')).toBe('Ben: Amen to that')
  expect(lastLine('so '.repeat(60))).toMatch(/^Ben: (so )+so…$/)
  expect(lastLine('아멘'.repeat(60))).toHaveLength(43)
})
