import { dialogsGone } from './firstFile.ts'
import type { Program } from './program.ts'
import { within } from './within.ts'

/** As the one person whom `startMakerCatalogue` knows, at the first sign-in of this home. */
export async function signInAsAnn(app: Program): Promise<void> {
  await app.press('Sign In')
  await within(40, () => app.has('Password'))
  await app.type('ann@church.example')
  await app.key('Tab')
  await app.type('a short sentence')
  await app.key('Enter')
  await within(40, () => app.has('Continue'))
  await app.press('Skip for now')
  await within(40, () => app.has('Account: Ann'))
  await dialogsGone(app)
}

export async function retype(app: Program, field: string, words: string): Promise<void> {
  await app.press(field)
  await app.key('Mod+A')
  await app.type(words)
  await app.key('Tab')
}
