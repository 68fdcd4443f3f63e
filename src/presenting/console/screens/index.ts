export { IconAction, oneLine, useChoiceMenu } from './controls.tsx'
