export { AudienceDialogs } from './AudienceDialogs.tsx'

let joining: Promise<void> | null = null
/** Loads the area and joins it to the console, once. It takes up a session that was running. */
export const startAudience = (): Promise<void> =>
  (joining ??= import('./join.ts').then(({ joinAudience }) => joinAudience()))
