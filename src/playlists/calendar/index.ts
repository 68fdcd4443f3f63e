export { EventMark } from './EventMark.tsx'
export { useCalendar } from './useCalendar.ts'
