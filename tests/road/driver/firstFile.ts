import type { Box } from './picture.ts'
import type { Page } from './page.ts'
import type { Program } from './program.ts'
import { within } from './within.ts'

/** Makes a file with one empty slide, from a program that was just started. */
export async function openNewFile(app: Program, name: string): Promise<void> {
  await within(40, () => app.has('Untitled'))
  await app.press('Create')
  await app.press('New file')
  await nameNewFile(app, name)
  await within(40, () => app.has(`Rename ${name}`))
}

/** Answers the question for a new file, and takes the theme's title off its slide. */
export async function nameNewFile(app: Page, name: string): Promise<void> {
  await within(40, () => app.has('Kind of file'))
  await app.type(name)
  await app.key('Enter')
  // The file waits for its theme, which a first start writes first. What is dropped while the canvas takes the place of
  // the empty page is lost.
  await within(90, async () => (await app.has('Slide')) && !(await app.has('Kind of file')))
  await app.key('Mod+Z')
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

/** As long as one fades it takes what is pressed, and the keys for what lies behind it do nothing. */
export const dialogsGone = (app: Program): Promise<void> =>
  within(40, () => app.run<boolean>(`!document.querySelector('.MuiModal-root')`))

/** The focus can go with the button that was pressed last: the dialog then hears no key for a moment. */
export const leaveDialog = (app: Program): Promise<void> =>
  within(40, async () => {
    await app.key('Escape')
    return within(5, () => app.run<boolean>(`!document.querySelector('.MuiModal-root')`)).then(() => true)
  })

export async function addBlankSlide(app: Program): Promise<void> {
  await app.press('Add slide')
  await app.press('Add Blank slide')
  await dialogsGone(app)
}
