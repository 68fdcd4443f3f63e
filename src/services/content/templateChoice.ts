import { fallbackRolesOf } from '../../content/pour/designRoles.ts'
import type { TemplateSlide } from '../../layers/templates/lendTemplate.ts'
import { pourLikeChain } from '../projectFolder/library/roles/roleRecords.ts'
import { getRoles } from '../projectFolder/library/roles/rolesRegistry.ts'

/** The design roles whose templates a role uses, as the workspace has them. */
const pourLikeRoles = (role: string): string[] => pourLikeChain(role, getRoles()).slice(1)
export const pickOptions = { fallbackRoles: (role: string) => fallbackRolesOf(role, pourLikeRoles(role)) }

/** The template that new slides of a role are made from. An overlay takes one that is made to lie over other content. */
export function findRoleTemplate<T extends TemplateSlide>(slides: readonly T[], role: string, isOverlay = false) {
  const usable = slides.filter((slide) => !slide.stageOnly && Object.keys(slide.variants).length)
  const roles = [role, ...pourLikeRoles(role), ...(role === 'nameplate' ? ['title'] : [])]
  const among = (overlays: boolean) =>
    roles.flatMap((one) =>
      usable.filter(
        (slide) => slide.designRole === one && !slide.templateForGame && (slide.tier === 'overlay') === overlays,
      ),
    )[0]
  return (isOverlay ? among(true) : undefined) ?? among(false)
}
