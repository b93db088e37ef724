/** True hides the moments and life entries of the chats; fixed when the client is built. */
export const lifeEntryHidden = false

/** Routes that lead home for now. Their screens are built and tested all the same: VITE_OPEN_ROUTES=1 opens them. */
export const blockedRoutes = import.meta.env.VITE_OPEN_ROUTES
  ? []
  : ['/story', '/story-plaza', '/my-study', '/pet-panel']

/** The host page carries the addresses of the parties outside; the service fills them in from its settings. */
function addressFromPage(name: string): string {
  const content = document.querySelector<HTMLMetaElement>(`meta[name="${name}"]`)?.content ?? ''
  return content.startsWith('/') ? location.origin + content : content
}

/** Base address of the maker's cloud service; empty when there is none. */
export const cloudServiceBase = addressFromPage('cloud-service-base')
/** Base address of the object storage for pictures and published characters. */
export const mediaStorageBase = addressFromPage('media-storage-base')
/** Base address of the host of the stories' ambient music. */
export const stockMusicBase = addressFromPage('stock-music-base')
/** Base addresses of the forecast service and of the one that names a place. */
export const weatherBase = addressFromPage('weather-base')
export const geocodingBase = addressFromPage('geocoding-base')

/** Storage hosts of services that draw pictures: their raw links in replies are of no use to the user and aren't shown. */
export const drawingHosts: string[] = (import.meta.env.VITE_DRAWING_HOSTS ?? '')
  .split(/[\s,]+/)
  .filter(Boolean)

/** How users reach the team; empty where the build names nothing. */
export const supportContacts: Record<'email' | 'qqEmail' | 'qqGroup', string> = {
  email: import.meta.env.VITE_SUPPORT_EMAIL ?? '',
  qqEmail: import.meta.env.VITE_SUPPORT_QQ_EMAIL ?? '',
  qqGroup: import.meta.env.VITE_SUPPORT_QQ_GROUP ?? '',
}

/** Who runs the product; empty where the build names nothing. */
export const operatorInfo: Record<'company' | 'filingNumber' | 'filingSite' | 'notice', string> = {
  company: import.meta.env.VITE_OPERATOR_COMPANY ?? '',
  filingNumber: import.meta.env.VITE_OPERATOR_FILING ?? '',
  filingSite: 'https://beian.miit.gov.cn/',
  notice: import.meta.env.VITE_OPERATOR_NOTICE ?? '',
}
