import Box from '@mui/material/Box'
import Paper from '@mui/material/Paper'
import Typography from '@mui/material/Typography'
import { framePorts } from '../../../ui/requests/framePorts.ts'
import { ProductMark } from './ProductMark.tsx'

/** In place of the editor where nobody may use it signed out. */
export function LoginPage() {
  const { SignInForm } = framePorts.use().account
  return (
    <Box
      component="main"
      sx={{
        minHeight: '100vh',
        display: 'flex',
        flexDirection: 'column',
        alignItems: 'center',
        justifyContent: 'center',
        gap: 3,
        p: 3,
        bgcolor: 'var(--bg-default)',
      }}
    >
      <Box sx={{ display: 'flex', flexDirection: 'column', alignItems: 'center', gap: 1 }}>
        <ProductMark size={56} />
        <Typography variant="h1" sx={{ mt: 1 }}>
          Hesk Editor
        </Typography>
        <Typography sx={{ color: 'text.secondary' }}>by Vantry</Typography>
      </Box>
      <Paper variant="outlined" sx={{ width: '100%', maxWidth: 380, p: 3, borderRadius: 'var(--radius-xl)' }}>
        <Typography variant="h4" component="h2" sx={{ mb: 2 }}>
          Sign in to continue
        </Typography>
        {SignInForm ? <SignInForm /> : <Typography>Signing in is not available in this edition.</Typography>}
      </Paper>
    </Box>
  )
}
