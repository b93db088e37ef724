/** How the shell's overlays are stacked, whichever opens first. The highest is on top and takes the back key. */
export const overlayRanks = {
  chatcardNotice: 8,
  usageReminder: 8,
  ageQuestion: 7,
  consent: 6,
  questions: 5,
  pageGuide: 4,
  updatePrompt: 3,
  profileGuide: 3,
  announcement: 2,
  manualInstall: 2,
  frontendUpdate: 1,
}
