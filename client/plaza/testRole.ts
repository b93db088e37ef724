/*
 * Builds a role for tests from an id alone; given fields override the defaults.
 */
import { type PlazaRole, plazaRoleOf, roleFolder } from '../../contract/characters/plaza.ts'

export const testRole = (id: string, fields: Partial<PlazaRole> = {}) =>
  plazaRoleOf({ id, name: id, greeting: `我是${id}`, oss_path: roleFolder(id), ...fields }) as PlazaRole
