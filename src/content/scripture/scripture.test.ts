import { expect, test } from 'vitest'
import { createDefaultTextLayer } from '../layouts/defaultLayers.ts'
import type { Measurer } from '../pour/textSlots.ts'
import { splitPassageIntoSlides } from './passageChunks.ts'
import { passageToHtml, readPastedPassage, splitPassageVerses } from './passages.ts'
import {
  formatPassageReference,
  parsePassageReference,
  parseScriptureReference,
  suggestScriptureReferences,
} from './references.ts'
import { bibleVerseCounts } from './verseCounts.ts'

test('the table holds the whole canon', () => {
  const chapters = Object.values(bibleVerseCounts).flat()
  expect([chapters.length, chapters.reduce((sum, verses) => sum + verses)]).toEqual([1189, 31_102])
})

test.each([
  ['1 john 4 : 7 – 12', '1 John 4:7-12'],
  ['john3:16', 'John 3:16'],
  ['Rom. 8:28', 'Romans 8:28'],
  ['II Cor 5', '2 Corinthians 5'],
  ['Psalm 23', 'Psalms 23'],
  ['Jude 5', 'Jude 1:5'],
  ['Jude 24-25', 'Jude 1:24-25'],
  ['Johnny 3', null],
  ['John 3-4', null],
  ['John 3:', null],
])('%s reads as %s', (typed, written) => {
  const reference = parsePassageReference(typed)
  expect(reference && formatPassageReference(reference)).toBe(written)
})

test.each([
  ['jo', 'Joshua,Job,Joel,Jonah,John,1 John,2 John,3 John'],
  ['2co', '2 Corinthians'],
  ['3', '3 John'],
  ['John 2', 'John 2,John 20,John 21'],
  ['John 3:34-', 'John 3:34-35,John 3:34-36'],
  ['John 22:1', ''],
])('%s is completed', (typed, expected) => expect(suggestScriptureReferences(typed).join()).toBe(expected))

test.each([
  ['marks', 'John 3:16-17', 'John 3:16\n[16] For God [17] For', ['John 3:16 For God', 'John 3:17 For']],
  ['raised numbers', 'Psalms 23', '¹The Lord ² He', ['Psalms 23:1 The Lord', 'Psalms 23:2 He']],
  [
    'numbers that count up',
    'Mark 3:13-14',
    '13 He chose 12 men. 14And',
    ['Mark 3:13 He chose 12 men.', 'Mark 3:14 And'],
  ],
  ['a first verse without its number', 'John 3:16-17', 'For God [17] For', ['John 3:16 For God', 'John 3:17 For']],
  ['no numbers', 'Mark 3:11', 'The 12 came', ['Mark 3:11 The 12 came']],
])('verses by %s', (_name, reference, text, verses) => {
  expect(splitPassageVerses(reference, text).map((verse) => `${verse.ref} ${verse.text}`)).toEqual(verses)
})

test('a pasted passage brings its reference along, and goes into a document as text', () => {
  expect(readPastedPassage('Jesus wept.\n— john 11:35 (KJV)')).toEqual({
    reference: 'John 11:35',
    text: 'Jesus wept.',
    translation: 'KJV',
  })
  const html = passageToHtml({ reference: '"><b>', text: '<img>', translation: 'KJV' })
  expect(html).not.toMatch(/<img|<b>/)
})

test('cuts a long verse at its colon, not before its last words, and raises its number', () => {
  const text =
    '[18] He that believeth on him is not condemned: but he that believeth not is condemned already, because he hath not believed'
  const box = createDefaultTextLayer({
    name: '',
    roleId: 'body',
    content: '',
    x: 0,
    y: 0,
    width: 1000,
    height: 100,
    fontSize: 50,
    zIndex: 0,
  })
  const measure: Measurer = (words) => ({ inkWidth: 1, inkHeight: words.length, lines: 1 })
  expect(splitPassageIntoSlides({ reference: 'John 3:18', text }, box, { measure }).map((chunk) => chunk.text)).toEqual(
    [
      '¹⁸\u00a0He that believeth on him is not condemned:',
      'but he that believeth not is condemned already, because he hath not believed',
    ],
  )
  expect(parseScriptureReference('1 john4:7-12 and on')).toMatchObject({
    book: '1 john',
    chapter: 4,
    startVerse: 7,
    endVerse: 12,
  })
})
