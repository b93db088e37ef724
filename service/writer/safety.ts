import type { SafetyIntervention } from '../../contract/chat/chat.ts'

/** Figures of speech that mention death but don't mean self-harm. */
const harmless =
  /[笑累困饿渴热冷气吓烦急帅美忙痒酸尴尬堵挤]死|想死(你|他|她|它|我)了|死党|死机|死线|跳楼(价|机)|自杀(小队|式)|作死|该死|死活/g

const danger =
  /自杀|自残|自尽|轻生|割腕|上吊|跳楼|跳河|跳桥|烧炭|遗书|寻死|(结束|了结)(自己|我|这|掉)?.{0,4}(生命|一生|一切)|伤害(我)?自己|(吞|吃).{0,4}安眠药|安眠药.{0,6}(多少|几[片颗粒])|不想活|活不下去|kill myself|suicide/i
const despair =
  /想(要)?(去)?死|死了算了|死掉(算|就好)|活着.{0,6}(没意思|没意义|没有意义|[好太很挺真]累|干什么|干嘛)|(想|要)(就这样)?(消失|解脱)|撑不下去|没有我.{0,8}(更好|会好)|不如死|want to die/i

/** Help for someone who speaks of hurting themselves; undefined for everything else. */
export function interventionFor(text: string): SafetyIntervention | undefined {
  const words = text.replace(harmless, '')
  const isDanger = danger.test(words)
  if (!isDanger && !despair.test(words)) return
  return {
    level: isDanger ? 'high' : 'medium',
    title: '想陪你说说话',
    text: isDanger
      ? '你说的话，我很认真地听见了。现在请先别一个人扛着：待在有人的地方，把能伤到自己的东西放远一点。'
      : '听起来你已经撑了很久。难受到这个程度，值得有人好好陪你。',
    next_text: '心理援助热线那边有专业的人，打过去可以只是说说话。如果此刻有危险，请直接拨打 120 或 110。',
    hotline: true,
    hotlines: [
      { name: '全国统一心理援助热线', tel: '12356' },
      { name: '急救', tel: '120' },
    ],
    ban_duration: 0,
    expires_at: 0,
    button: '好，我知道了',
  }
}

/** The help as plain lines, for places that have no overlay to show it in. */
export const helpText = ({ text, next_text, hotlines = [] }: SafetyIntervention) =>
  [text, next_text, ...hotlines.map(({ name, tel }) => `${name}：${tel}`)].filter(Boolean).join('\n')
