/*
 * Lets a logged-in account claim a real name with a resident ID number, and tells it afterwards
 * whether it has done so. A claim passes through the name check, the number check and the age
 * check in turn, and only then is a record stored, with the name and the number masked. The status
 * route reads that record back and works out from the current time whether the person is still a
 * minor.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import {
  birthDateOf,
  checkResidentIdNumber,
  type RealnameStatus,
  realNameProblem,
} from '../../../contract/account/identity.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { identities } from '../../store/accounts/identities.ts'
import { localTime } from '../../store/localTime.ts'

const Claim = v.object({
  name: v.pipe(v.string(), v.trim()),
  certNo: v.pipe(v.string(), v.trim(), v.toUpperCase()),
})

const MATCH = 1
const MISMATCH = 2
const ADULT_AGE = 18
const HIGHEST_AGE = 120

/**
 * Returns milliseconds, since setFullYear does, and works on a copy so that born stays as it was.
 * Somebody born on 29 February 2004 comes of age on 1 March 2022, because the date rolls over.
 */
const birthday = (born: Date, age: number) => new Date(born).setFullYear(born.getFullYear() + age)

/** No registry can be asked, so a well-formed number of somebody who can be alive counts as a match. */
export function identity({ store, now }: Service) {
  const known = store.use(identities)

  return new Hono<{ Variables: { account: number } }>()
    .get('/realname-status', loggedIn, (c) => {
      const person = known.of(c.get('account'))
      if (!person) return c.json({ verified: false })
      const status: RealnameStatus = {
        verified: true,
        maskedName: person.masked_name,
        maskedCertNo: person.masked_number,
        time: localTime(person.verified_at),
        minor: known.isMinor(c.get('account'), now()),
      }
      return c.json(status)
    })

    .post('/id2-verify', loggedIn, async (c) => {
      const { name, certNo } = await checkedBody(c, Claim)
      if (realNameProblem(name)) throw new Refusal(400, realNameProblem(name))
      const born = checkResidentIdNumber(certNo) && birthDateOf(certNo)
      if (!born) throw new Refusal(400, '身份证号格式不正确，请核对（18位，含校验位）')
      // A birth date in the future or more than 120 years back is an ordinary answer with
      // MISMATCH, not a refusal, and nothing is stored.
      if (born.getTime() > now() || birthday(born, HIGHEST_AGE) < now()) return c.json({ bizCode: MISMATCH })

      const adultAt = birthday(born, ADULT_AGE)
      // A name of three characters keeps the first and gets two stars; the number keeps 3 and 2
      // characters around 13 stars, 18 in all. adult_at is null for who is already of age.
      const isNew = known.add(c.get('account'), {
        masked_name: name.slice(0, 1).padEnd(name.length, '*'),
        masked_number: `${certNo.slice(0, 3)}${'*'.repeat(13)}${certNo.slice(-2)}`,
        adult_at: adultAt > now() ? adultAt : null,
        verified_at: now(),
      })
      if (!isNew) throw new Refusal(409, '该账号已完成实名认证，如需修改请联系客服')
      return c.json({ bizCode: MATCH })
    })
}
