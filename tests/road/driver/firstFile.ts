import type { Box } from './picture.ts'
import type { Program } from './program.ts'
import { within } from './within.ts'

/** Makes a file with one empty slide, from a program that was just started. */
export async function openNewFile(app: Program, name: string): Promise<void> {
  await within(20, () => app.has('Untitled'))
  await app.press('Create')
  await app.press('New file')
  await within(20, () => app.has('Kind of file'))
  await app.type(name)
  await app.key('Enter')
  await within(20, () => app.has(`Rename ${name}`))
  if (!(await app.has('Slide'))) await addBlankSlide(app)
  // What is dropped while the canvas takes the place of the empty page is lost.
  await within(20, () => app.has('Slide'))
}

/** Leaves the cursor in the text. */
export async function writeWords(app: Program, box: Box, words: string): Promise<void> {
  await app.press('Text')
  await app.dragBox(box)
  await app.type(words)
}

/** The host's question for a path. */
export async function answerPath(app: Program, path: string, button: string): Promise<void> {
  const question = await app.question()
  await question.key('Mod+A')
  await question.type(path)
  await question.press(button)
}

export async function addBlankSlide(app: Program): Promise<void> {
  await app.press('Add slide')
  await app.press('Add Blank slide')
  // While the cards fade they still take what is dropped or pressed.
  await within(20, () => app.run<boolean>(`!document.querySelector('.MuiModal-root')`))
}
