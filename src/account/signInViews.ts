import { requestOfAccount, signInWithEmail, type SignInResult } from '../services/account/signInFlows.ts'

export type ViewName = 'sign-in' | 'create' | 'confirm' | 'forgot' | 'reset'
export type SignInValues = Record<'email' | 'password' | 'name' | 'code', string>
export interface SignInField {
  name: keyof SignInValues
  label: string
  autoComplete: string
  type?: 'email' | 'password'
  hint?: string
}
interface View {
  text: (email: string) => string
  fields: SignInField[]
  submit: string
  run: (values: SignInValues) => Promise<SignInResult>
  next?: ViewName
}

const emailField: SignInField = { name: 'email', label: 'Email', type: 'email', autoComplete: 'email' }
const codeField: SignInField = { name: 'code', label: 'Code', autoComplete: 'one-time-code' }
const passwordField = { name: 'password', label: 'Password', type: 'password' } as const

export const signInViews: Record<ViewName, View> = {
  'sign-in': {
    text: () => 'Use the email and password of your Vantry account.',
    fields: [emailField, { ...passwordField, autoComplete: 'current-password' }],
    submit: 'Sign in',
    run: ({ email, password }) => signInWithEmail(email, password),
  },
  create: {
    text: () => 'For people your church invited. Use the email the invite went to.',
    fields: [
      { name: 'name', label: 'Your name', autoComplete: 'name' },
      emailField,
      { ...passwordField, autoComplete: 'new-password', hint: 'At least 10 characters. A short sentence works well.' },
    ],
    submit: 'Create account',
    run: ({ email, password, name }) => requestOfAccount((backend) => backend.signUp(email, password, name)),
    next: 'confirm',
  },
  confirm: {
    text: (email) => `We emailed a 6-digit code to ${email}. Enter it here to finish.`,
    fields: [codeField],
    submit: 'Confirm and sign in',
    run: (values) => requestOfAccount((backend) => backend.confirmSignUp(values.email, values.code), values),
  },
  forgot: {
    text: () => "We'll email you a code to set a new password.",
    fields: [emailField],
    submit: 'Email me a code',
    run: ({ email }) => requestOfAccount((backend) => backend.forgotPassword(email)),
    next: 'reset',
  },
  reset: {
    text: (email) => `Enter the code we sent to ${email} and choose a password.`,
    fields: [
      codeField,
      { ...passwordField, label: 'New password', autoComplete: 'new-password', hint: 'At least 10 characters.' },
    ],
    submit: 'Set password and sign in',
    run: (values) =>
      requestOfAccount((backend) => backend.confirmForgotPassword(values.email, values.code, values.password), values),
  },
}
