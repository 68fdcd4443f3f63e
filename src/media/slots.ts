import { slot } from '../ui/slot.ts'

export const DriveCopiesSlot = slot('the copies of Google documents')
