import { expect, it } from 'vitest'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { liveValues } from '../../services/liveValues.ts'
import { startOrvaneProvider } from './provider.ts'

const valueOf = (id: string) => liveValues.scope().providers.get('orvane')!.variables.get(id)!.value

it('keeps each message of the chat on its own line of the screens', () => {
  startOrvaneProvider()
  const lastLine = (text: string) => {
    useEditorStore.setState({ ovChatMessages: [{ id: text, from: 'Ben', text, at: 1 }] })
    return valueOf('chat.line5')
  }
  expect(lastLine('Amen\nto that')).toBe('Ben: Amen to that')
  expect(lastLine('so '.repeat(60))).toMatch(/^Ben: (so )+so…$/)
  expect(lastLine('아멘'.repeat(60))).toHaveLength(43)
})

it('counts no votes of the question before, though its last figures come late', () => {
  startOrvaneProvider()
  const open = { question: '', options: [], deadline: null, correctOptionId: null, correctOptionIds: null }
  const late = { pollId: 'first', tallies: { a: 3, b: 5 }, totalVotes: 8, winningChoice: 'b' }
  useEditorStore.setState({
    ovTriviaState: { ...open, pollId: 'second', tallies: { a: 1 }, status: 'active' },
    ovPollResults: late,
  })
  expect(['a', 'b'].map((choice) => valueOf(`poll.percent.${choice}`))).toEqual([100, 0])
})

it('shows the name of a player who left before the standings, and not their id', () => {
  startOrvaneProvider()
  const entries = [{ playerId: '7f3a-2b', name: '7f3a-2b', score: 900 }]
  const standings = { ovLiveScores: {}, ovLastRoundStandings: { pollId: 'first', entries } }
  useEditorStore.setState({ ...standings, ovScoreNames: { '7f3a-2b': 'Ben' } })
  expect(valueOf('rank1.name')).toBe('Ben')
  useEditorStore.setState({ ovScoreNames: {} })
  expect(valueOf('rank1.name')).toBe('Player 7f3a')
})
