/*
 * Places a text in time by its wording, and a timestamp in a part of the day. timeOf tries its
 * patterns in a fixed order and returns the first that fits; past wording only rules out "ahead".
 */
import type { Time } from './phrases/kinds.ts'
import type { PartOfDay } from './phrases/ownLife.ts'

const off =
  /本来|原本|说好|[去吃看办玩走回见聚学考]不[成了]|没[去吃看办玩走见聚]成|泡汤|黄了|取消|延期|推迟|不.{1,8}了$/
const past =
  /昨|前天|了(一(?!起)|两|几|半|好)|以前|当年|小时候|那时|上个?(周|星期|礼拜|月|次)|去年|刚|已经|之前|(?<!快)[完过掉到成败砸输赢好错坏丢死哭吵吃喝买看去做]了/
const wished =
  /(?<!不|没|(?<!特)别|怎么|不太|敢|以为)想(再|要|把|给|让|带|多|开始)*[去吃喝买养学看玩当做回谈开换睡出请辞创骑撸摸抱染剪搬坐画写打听试逃翘抽见家念成放头挖带留]|要是[能有]|希望(能|可以)|(有点|好)馋/
const ahead =
  /明天|明早|明晚|(?<!前)后天|下个?(周|星期|礼拜|月|次)|明年|今晚|待会|等会|一会儿|马上|即将|准备|打算|计划|暑假|寒假|月底|(?<![还都只需主重必想不没非])要(?![求是紧不么好命])|快.{1,6}了$|(晚上|周末|下午).{0,4}(去|要|约|打算|准备|有(个|场|节))(?!.*了)|还有.{1,5}[天周月]/

const once =
  /(?<![难不经通路错度超好考熬跑睡吃喝])过(?=(了?[一几两三好很]|这|那|$))(?!年|节)|^(我|他|她)?(以前|小时候|当年|那时候|年轻(的)?时候?)/

export function timeOf(text: string): Time | undefined {
  // Comes first because "本来打算明天去" would otherwise count as ahead.
  if (off.test(text)) return 'off'
  if (once.test(text)) return 'once'
  if (wished.test(text)) return 'wished'
  return !past.test(text) && ahead.test(text) ? 'ahead' : undefined
}

export function partOfDay(now: number): PartOfDay {
  // The hour is in the machine's local time zone; night runs from 23 to 4.
  const hour = new Date(now).getHours()
  if (hour >= 5 && hour < 11) return 'morning'
  if (hour >= 11 && hour < 18) return 'day'
  return hour >= 18 && hour < 23 ? 'evening' : 'night'
}
