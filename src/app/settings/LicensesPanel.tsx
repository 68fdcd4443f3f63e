import LockOutlined from '@mui/icons-material/LockOutlined'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { loadLicenses, saveLicenses } from '../../services/app/licensesService.ts'
import { toastService } from '../../services/app/toastService.ts'
import { Card, Intro, Row } from './parts.tsx'
import { useCommittedText } from './useCommittedText.ts'

export function LicensesPanel() {
  const [number, setNumber] = useState<string | null>(null)
  useEffect(() => {
    void loadLicenses().then(({ ccli }) => setNumber((known) => known ?? ccli ?? ''))
  }, [])
  const save = async (ccli: string) => {
    const former = number
    setNumber(ccli)
    try {
      await saveLicenses({ ccli })
    } catch (error) {
      setNumber(former)
      toastService.error(`The licence number was not saved: ${error instanceof Error ? error.message : String(error)}`)
    }
  }
  const field = useCommittedText(number ?? '', save)
  return (
    <>
      <Intro>
        Your church's licence numbers. We print them where the licence requires it — we never check or enforce them.
      </Intro>
      <Typography variant="subtitle1" component="h4" sx={{ mb: 1 }}>
        CCLI Copyright Licence
      </Typography>
      <TextField
        {...field}
        // A number typed before the stored one is known would be taken for its replacement.
        disabled={number === null}
        placeholder="e.g. 1234567"
        slotProps={{ htmlInput: { 'aria-label': 'CCLI licence number' } }}
        sx={{ width: 260 }}
      />
      <Typography variant="body2" sx={{ mt: 1, mb: 2.5, color: 'text.secondary' }}>
        Printed as <b>CCLI License #</b> at the end of a handout that carries a song. Not the same as a song&apos;s own{' '}
        <b>CCLI Song #</b>, which comes from the song.
      </Typography>
      <Card>
        <Row
          icon={<LockOutlined />}
          title="Stays on this computer"
          text="Saved with your workspace settings. Nothing is sent anywhere, and leaving it blank simply means no licence line is printed."
        />
      </Card>
    </>
  )
}
