import ArrowBack from '@mui/icons-material/ArrowBack'
import MailOutlined from '@mui/icons-material/MailOutlined'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Divider from '@mui/material/Divider'
import Link from '@mui/material/Link'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import type { SubmitEvent } from 'react'
import { hasOrgAccounts } from '../services/account/orgBackend.ts'
import { signInWithProvider } from '../services/account/signInFlows.ts'
import { contentSiteBase, makerSettings } from '../services/app/makerServices.ts'
import { openWebAddress } from '../services/app/openWebAddress.ts'
import { signInViews, type ViewName } from './signInViews.ts'
import { useSignIn } from './useSignIn.ts'

/** By the names that the user pool knows them under. */
const identityProviders = [
  { id: 'Google', label: 'Continue with Google' },
  { id: 'SignInWithApple', label: 'Continue with Apple' },
  { id: 'PlanningCenter', label: 'Continue with Planning Center' },
]
function offeredProviders() {
  const enabled = hasOrgAccounts() ? (makerSettings.ORGS_PROVIDERS ?? '').split(/\s*,\s*/) : []
  return identityProviders.filter(({ id }) => enabled.includes(id))
}

const Way = ({ label, go }: { label: string; go: () => void }) => (
  <Link component="button" type="button" variant="body2" underline="hover" onClick={go}>
    {label}
  </Link>
)
function OtherWays({ goTo }: { goTo: (view: ViewName) => void }) {
  const onSite = (path: string) => () => openWebAddress(`${contentSiteBase()}${path}`)
  return (
    <Box sx={{ display: 'flex', justifyContent: 'space-between', flexWrap: 'wrap', gap: 1 }}>
      <Way label="Forgot password?" go={onSite('/reset-password')} />
      {hasOrgAccounts() ? (
        <>
          <Way label="Set a new password" go={() => goTo('forgot')} />
          <Way label="I was invited" go={() => goTo('create')} />
        </>
      ) : (
        <Way label="Don't have an account?" go={onSite('/sign-up')} />
      )}
    </Box>
  )
}

function Fields({ view, values, change }: ReturnType<typeof useSignIn>) {
  return signInViews[view].fields.map(({ name, hint, ...field }, index) => (
    <TextField
      key={`${view} ${name}`}
      {...field}
      autoFocus={index === 0}
      required={name !== 'name'}
      helperText={hint}
      value={values[name]}
      onChange={(event) => change({ [name]: event.target.value })}
      slotProps={{ inputLabel: { required: false }, htmlInput: name === 'code' ? { inputMode: 'numeric' } : {} }}
    />
  ))
}

/** The one place where a person signs in, to either kind of account. */
export function SignInForm() {
  const form = useSignIn()
  const { view, values, work, error, goTo, run } = form
  const shown = signInViews[view]
  const isBusy = work !== 'none'
  const providers = view === 'sign-in' ? offeredProviders() : []
  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    if (!isBusy) void run(() => shown.run(values), shown.next)
  }
  return (
    <Box component="form" onSubmit={submit} sx={{ display: 'grid', gap: 2 }}>
      {view !== 'sign-in' && (
        <Button size="small" startIcon={<ArrowBack />} onClick={() => goTo('sign-in')} sx={{ justifySelf: 'start' }}>
          Back
        </Button>
      )}
      {error && <Alert severity="error">{error}</Alert>}
      {work === 'browser' && (
        <Alert severity="info" role="status">
          Finish signing in in your browser. Hesk Editor will open when you are done.
        </Alert>
      )}
      {providers.map(({ id, label }) => (
        <Button key={id} variant="outlined" disabled={isBusy} onClick={() => void run(() => signInWithProvider(id))}>
          {label}
        </Button>
      ))}
      {providers.length > 0 && <Divider sx={{ color: 'text.secondary' }}>or</Divider>}
      <Typography sx={{ display: 'flex', gap: 1, color: 'text.secondary', overflowWrap: 'anywhere' }}>
        {view === 'confirm' && <MailOutlined fontSize="small" />}
        {shown.text(values.email)}
      </Typography>
      <Fields {...form} />
      <Button type="submit" variant="contained" disabled={isBusy} loading={work === 'asking'}>
        {shown.submit}
      </Button>
      {view === 'sign-in' && <OtherWays goTo={goTo} />}
    </Box>
  )
}
