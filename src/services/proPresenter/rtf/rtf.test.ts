import { expect, it } from 'vitest'
import { CocoaRtfBuilder } from './CocoaRtfBuilder.ts'
import { parseSimpleRtf } from './parseSimpleRtf.ts'

const read = (rtf: string) => parseSimpleRtf(new TextEncoder().encode(rtf))
const builder = new CocoaRtfBuilder()

it('writes plain notes as the text views of macOS do', () => {
  expect(builder.generateSimpleRtf('Hi')).toBe(String.raw`{\rtf1\ansi\ansicpg1252\cocoartf2820
\cocoatextscaling0\cocoaplatform0{\fonttbl\f0\fnil\fcharset0 Helvetica;}
{\colortbl;\red255\green255\blue255;\red255\green255\blue255;}
{\*\expandedcolortbl;;\csgray\c100000;}
\deftab1680
\pard\pardeftab1680\pardirnatural\ql\partightenfactor0
\f0\b0\i0\ulnone\strike0\fs48\cf2\up0\CocoaLigature0 Hi}`)
})

it.each(['a{b}\\c', 'one\ttwo\nthree', 'Größe – “é” 5 Ã©', '主よ 🙏 1', "\\'e9 \\par"])(
  'reads back %j with its style',
  (text) => {
    const style = { fontFamily: 'Open Sans', fontSize: 61.5, bold: true, italic: true, alignment: 'right' }
    const rtf = builder.generateSimpleRtf(text, {
      ...style,
      r: 1,
      g: 2,
      b: 3,
      outline: { color: { r: 9, g: 9, b: 9 }, width: 2 },
    })
    expect(rtf).toMatch(/^[\n -~]*$/)
    expect(read(rtf)).toEqual({ text, ...style, color: { r: 1, g: 2, b: 3 } })
  },
)

it('lets no font name end the font table', () => {
  expect(read(builder.generateSimpleRtf('Hi', { fontFamily: 'A;}B\\' }))).toMatchObject({
    text: 'Hi',
    fontFamily: 'AB',
  })
})

it('numbers the lines of a list, with no break after the last', () => {
  const rtf = builder.generateBulletRtf(['a', 'b'], { spaceAfter: 6 }, { type: 'number' })
  expect(rtf).toContain('\\sa120\\pardirnatural\\ls1\\ilvl0\\ql\\partightenfactor0\n{\\listtext\\t2.\\t}')
  expect(rtf).toMatch(/ a\\\n\\pard.* b}$/s)
})

it.each([
  [' no RTF ', { text: ' no RTF ', fontSize: 36, alignment: 'center' }],
  [String.raw`{\rtf1 caf\'c3\'a9 \'e9\'92s}`, { text: 'café é’s', color: { r: 255, g: 255, b: 255 } }],
  [String.raw`{\rtf1\uc1 a\u8217?s\u8232 ?b\u233\'e9c\'zz}`, { text: 'a’s\nbéczz' }],
  [
    String.raw`{\rtf1{\*\unknown {x}y}{\colortbl;\red1\green2\blue3;}\cf0 a\par b}`,
    { text: 'a\nb', color: { r: 1, g: 2, b: 3 } },
  ],
  [
    String.raw`{\rtf0{\fonttbl{\f0\fnil Arial;}{\f1\fswiss{\*\panose 02}Tahoma;}}\f1\fs100 a\rquote s}`,
    { text: 'a’s', fontFamily: 'Tahoma', fontSize: 50 },
  ],
  ['{\\rtf1 cut\\', { text: 'cut' }],
  [
    String.raw`{\rtf1\ansi\ansicpg1252{\fonttbl\f0\fnil\fcharset134 PingFangSC-Regular;\f1\fnil\fcharset0 Arial;}\f0 \'c4\'e3\'cd\'a8 \f1 caf\'e9}`,
    { text: '你通 café', fontFamily: 'Arial' },
  ],
  [
    String.raw`{\rtf1{\fonttbl{\f0\fnil\fcharset128 Osaka;}{\f1\fcharset204 Arial;}}\'83e\'83X\'83g\'95\\ a\f1\'c1\'ee\'e3}`,
    { text: 'テスト表 aБог' },
  ],
])('reads %s', (rtf, expected) => expect(read(rtf)).toMatchObject(expected))
