import Button, { type ButtonProps } from '@mui/material/Button'

type Props = Omit<ButtonProps, 'variant' | 'color'>

/** What a dialog is for: one in each, last in its row. `isDestructive` when it deletes or throws away. */
export const MainButton = ({ isDestructive, ...props }: Props & { isDestructive?: boolean }) => (
  <Button variant="contained" disableElevation color={isDestructive ? 'error' : 'primary'} {...props} />
)

/** Every other button of a dialog's row. */
export const QuietButton = (props: Props) => <Button color="inherit" {...props} />

interface SubmitButtonsProps extends Props {
  /** Nothing can be taken back while the work runs. */
  isBusy?: boolean
  onCancel: () => void
}
/** The row of a dialog that asks for something. The rest belongs to the main button, which Enter presses too. */
export const SubmitButtons = ({ isBusy = false, onCancel, ...main }: SubmitButtonsProps) => (
  <>
    <QuietButton disabled={isBusy} onClick={onCancel}>
      Cancel
    </QuietButton>
    <MainButton type="submit" {...main} />
  </>
)
