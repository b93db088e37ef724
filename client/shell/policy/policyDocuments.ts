export interface PolicyDocument {
  /** Its page at the web root. */
  file: string
  title: string
  kicker: string
}

export const userAgreement: PolicyDocument = {
  file: 'user-agreement.html',
  title: '用户服务协议',
  kicker: 'AGREEMENT',
}

/** The legal documents by their name in the address. A map, so that no other word from there finds anything. */
export const policyDocuments = new Map<string, PolicyDocument>([
  ['user-agreement', userAgreement],
  ['privacy-policy', { file: 'privacy-policy.html', title: '隐私政策', kicker: 'PRIVACY' }],
  ['disclaimer', { file: 'disclaimer.html', title: '免责声明与使用提示', kicker: 'NOTICE' }],
])
