import { lazy } from 'react'
import { CalendarEventPickerSlot, PhoneFormsSlot } from '../../editor/slots.ts'
import { CalendarEventPickerDialog, PlaylistPanel } from '../../playlists/index.ts'
import { ButtonRowSlot, PlaylistPanelSlot } from '../../presenting/slots.ts'
import { loadDriveCopies } from '../../documents/index.ts'
import { DriveCopiesSlot } from '../../media/slots.ts'

/** Hands the parts of higher areas to the screens of lower ones. */
export function fillSlots(): void {
  CalendarEventPickerSlot.fill(CalendarEventPickerDialog)
  PhoneFormsSlot.fill(
    lazy(async () => ({ default: (await import('../settings/forms/PhoneFormsPanel.tsx')).PhoneFormsPanel })),
  )
  DriveCopiesSlot.fill(lazy(async () => ({ default: await loadDriveCopies() })))
  PlaylistPanelSlot.fill(PlaylistPanel)
  ButtonRowSlot.fill(lazy(async () => ({ default: await (await import('../../control/index.ts')).loadButtonRow() })))
}
