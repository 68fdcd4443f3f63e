/** The timer that a box shows. One that the workspace doesn't have yet is made with the slides. */
export interface ClockChoice {
  id: string
  name: string
  kind: 'countdown' | 'elapsed' | 'untilTime' | 'clock'
  durationMs: number
  targetMinutes?: number
}
/** By the role of the box. Null: the slide goes without that clock. */
export type Clocks = Record<string, ClockChoice | null>

export interface ClockPlace {
  base: string
  label: string
  defaultName: string
  isOptional: boolean
}
const optional = (base: string, label: string): ClockPlace => ({ base, label, defaultName: label, isOptional: true })
const places = new Map<string, ClockPlace[]>([
  ['countdown', [{ base: 'timer', label: 'Timer', defaultName: 'Countdown', isOptional: false }]],
  ['scoreboard', [optional('clock', 'Game clock'), optional('timer', 'Shot clock')]],
  ['leaderboard', [optional('clock', 'Clock')]],
])
export const clockPlacesOf = (role: string): ClockPlace[] => places.get(role) ?? []
