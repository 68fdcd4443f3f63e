import { expect, it } from 'vitest'
import { parsePastedTriviaRows, parseTriviaCsv } from './triviaText.ts'

it('takes the good lines of a file and names the others', () => {
  const { rows, errors } = parseTriviaCsv(
    '\uFEFFQuestion,A,B,C,D\r\n"Who said ""go, tell""?",Mary,John,,Paul,B;e,0\n\n,a,b,c\nAlone\nTwo,a,b,c,d,b; C,20',
  )
  expect(rows).toMatchObject([
    { prompt: 'Who said "go, tell"?', c: '', d: 'Paul', correctOptions: ['b'], seconds: 15 },
    { correct: 'b', correctOptions: ['b', 'c'], seconds: 20 },
  ])
  expect(errors).toEqual([
    `Line 2: "e" isn't A-D for Correct — ignored.`,
    'Line 3: missing a question — row skipped.',
    'Line 4: expected question, A, B, C, D — found 1 column — row skipped.',
  ])
})

it('splits a pasted line at its tabs alone', () => {
  expect(parsePastedTriviaRows('One, or two?\ta\tb\tc\td\nshort,line')).toMatchObject([
    { prompt: 'One, or two?', correct: 'a' },
  ])
})
