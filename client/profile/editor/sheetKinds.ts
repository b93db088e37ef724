/*
 * Describes the sheets that edit one profile field each: the texts, the value a sheet opens with,
 * and the change its result makes to the profile.
 */
import type { ProfileChange } from '../profileRecord.ts'
import { birthdayValue, type ProfileForm } from '../profileRecord.ts'

export const NAME_LENGTH = 20
export const BIO_LENGTH = 60

interface SheetRule {
  title: string
  hint: string
  startValue: (form: ProfileForm) => string
  changeOf: (value: string) => ProfileChange
}

/**
 * `satisfies` checks each entry but keeps the literal keys, from which `SheetKind` is derived.
 */
export const sheetKinds = {
  nickname: {
    title: '修改昵称',
    hint: `最多 ${NAME_LENGTH} 个字`,
    startValue: ({ name }) => name,
    // Trimmed before the cut, so leading blanks don't use up the 20 characters.
    changeOf: (value) => ({ name: value.trim().slice(0, NAME_LENGTH) }),
  },
  bio: {
    title: '修改签名',
    hint: `最多 ${BIO_LENGTH} 个字`,
    startValue: ({ bio }) => bio,
    changeOf: (value) => ({ bio: value.trim().slice(0, BIO_LENGTH) }),
  },
  gender: {
    title: '选择性别',
    hint: '选择后保存即可',
    startValue: ({ gender }) => gender || '男',
    // Anything but 女 is stored as 男, which is also the choice preset for a blank gender.
    changeOf: (value) => ({ gender: value === '女' ? '女' : '男' }),
  },
  birthday: {
    title: '选择生日',
    hint: '用于生日提醒，不会公开展示',
    startValue: ({ birthday }) => birthdayValue(birthday),
    changeOf: (birthday) => ({ birthday }),
  },
} satisfies Record<string, SheetRule>

export type SheetKind = keyof typeof sheetKinds
