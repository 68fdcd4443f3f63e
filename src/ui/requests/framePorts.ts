import type { ComponentType } from 'react'
import type { OutputFocus } from './panelRequests.ts'
import { joined } from './joined.ts'

export interface SignedInUser {
  displayName?: string
  email?: string
  avatar?: string
}
export interface Account {
  user: SignedInUser | null
  /** Nobody knows yet whether somebody is signed in. */
  isLoading: boolean
  /** One of the product's own organisations: its account lives in the settings, not on the web site. */
  isOrganizationAccount: boolean
  isAdmin: boolean
  logout: () => void
  /** The form and the dialog around it; without them nobody can sign in here. */
  SignInForm: ComponentType | null
  LoginModal: ComponentType<{ open: boolean; onClose: () => void }> | null
}

/** The forms on the phones of a live session. Opening and closing fail with a sentence for the user. */
export interface PhoneForms {
  openIds: readonly string[]
  ovOpenForm(id: string): Promise<void>
  ovCloseForm(id: string): Promise<void>
}

/** What the frame wants from areas that join it later. Null: the feature isn't there, and nothing offers it. */
export interface FramePorts {
  account: Account
  /** The slide at the cursor of the document editor, which joins it anew whenever it changes. */
  caretSlideId: string | null
  /** Lets the user pick a theme and puts it on a file. */
  chooseThemeFor: ((fileId: string) => unknown) | null
  OutputsPanel: ComponentType<{ focus: Partial<OutputFocus>; onClose: () => void }> | null
  phoneForms: PhoneForms | null
}

export const framePorts = joined<FramePorts>({
  account: {
    user: null,
    isLoading: false,
    isOrganizationAccount: false,
    isAdmin: false,
    logout: () => {},
    SignInForm: null,
    LoginModal: null,
  },
  caretSlideId: null,
  chooseThemeFor: null,
  OutputsPanel: null,
  phoneForms: null,
})
