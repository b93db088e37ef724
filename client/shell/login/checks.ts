export const CODE_MISSING = '请输入验证码'
export const PASSWORDS_DIFFER = '两次密码输入不一致'

/** What is wrong with the entry, in the user's words; empty when nothing is. */
type Check = (entry: string) => string

/** The first rule that fails decides. */
const firstOf =
  (...rules: [fails: (entry: string) => boolean, text: string][]): Check =>
  (entry) =>
    rules.find(([fails]) => fails(entry))?.[1] ?? ''

export const checkPhone = firstOf(
  [(phone) => !phone, '请输入手机号'],
  [(phone) => /\D/.test(phone), '手机号只能包含数字'],
  [(phone) => !phone.startsWith('1'), '手机号必须以1开头'],
  [(phone) => phone.length > 1 && !/^1[3-9]/.test(phone), '手机号第二位必须是3-9'],
  [(phone) => phone.length !== 11, '手机号必须是11位'],
)

export const checkEmail = firstOf(
  [(email) => !email, '请输入邮箱'],
  [(email) => email.length > 128, '邮箱过长'],
  [(email) => !/^[\w.+-]+@[\w-]+(\.[\w-]+)+$/.test(email), '邮箱格式不正确'],
)

export const checkPassword = firstOf(
  [(password) => !password, '请输入密码'],
  [(password) => password.length < 6, '密码至少6个字符'],
  [(password) => password.length > 16, '密码最多16个字符'],
  [(password) => !/[a-z]/i.test(password), '密码需要至少一个字母'],
  [(password) => !/\d/.test(password), '密码需要至少一个数字'],
)

/** For accounts that came without a password. */
export const checkFirstPassword = firstOf([
  (password) => !/^(?=.*[a-z])(?=.*\d)[a-z\d]{6,16}$/i.test(password),
  '密码需 6-16 位，且同时包含字母和数字',
])

const strengthNames = ['', '弱', '中', '强', '极强'] as const

/** 0 to 4 points for length and variety, with their name. */
export function passwordStrength(password: string) {
  const points = [
    password.length >= 8,
    password.length >= 12,
    /[a-z]/.test(password) && /[A-Z]/.test(password),
    /[^a-z\d]/i.test(password),
  ].filter(Boolean).length
  return { points, name: strengthNames[points] }
}
