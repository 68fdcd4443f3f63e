export { ButtonRow } from './ButtonRow.tsx'
