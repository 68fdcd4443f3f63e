import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { getRoles, loadRolesRegistry, subscribeRoles } from './rolesRegistry.ts'
import type { RoleKind, RoleRecord } from './roleRecords.ts'

/** The roles of one kind in their order. */
export function useRoles(kind: RoleKind): RoleRecord[] {
  const roles = useSyncExternalStore(subscribeRoles, getRoles)
  useEffect(() => void loadRolesRegistry().catch(() => {}), [])
  return useMemo(() => roles.filter((role) => role.kind === kind).sort((a, b) => a.order - b.order), [roles, kind])
}
