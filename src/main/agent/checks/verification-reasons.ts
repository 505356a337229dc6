// What the agent is told when it ends its turn while its changes still lack evidence.

export const READ_BACK_REASON =
  'An edit_script result this turn reported READ-BACK MISMATCH: the script in Studio does not match what the edit should have left (a write may have been cut short). Read that script with script_read, compare it with what you intended, and fix it with another edit_script before you report it done. If it already matches, say so in your closing message.'

export const UI_UNCHECKED_REASON =
  'You built or changed UI this turn but have not completed a measured check of its visible state. Open the intended menu or screen first (ui_layout_check supports setup_code), then run ui_layout_check. Inspect OUT/OVERLAP/TEXT/CONTRAST/KEEPOUT/TAP/ZERO reports in context, fix actual defects, and check again. UI_CHECK: PASS covers only the current visible state; NOT-TESTED or missing output is not a pass. Check other important states separately. If you can see images, follow with visual_check. If a check cannot run or the user asked you not to test, say exactly which states remain unverified in your closing message.'

export const CORE_LOOP_UNPROBED_REASON =
  'You changed several scripts but have not checked that the main verb works after the last change. A boot check, console read or input RPC alone does not show that you exercised it. Run ONE batched playtest whose server_code and client_code drive the core loop end to end (call the handlers or fire the remotes, then read the state back: pick up, place, reward, upgrade or whatever this game is) and print a PASS/FAIL line per step, then PLAYTEST_DONE. Read the whole result, fix everything it shows, re-run once. Alternatively, drive the actual controls in a manual Play session, then read back the resulting game state or capture it. A FAILED or INCOMPLETE automated check still needs a passing rerun. Anything you could not drive must be named as untested in your closing message; do not call it verified.'

export const INPUT_UNPROBED_REASON =
  'You wrote or changed code that reacts to player input (a key, a click, a prompt or a button) but never pressed it. Calling the handler directly does not prove the binding works. After setting the state up (hold the item, stand in range, aim at the target), drive each binding with play_input or click_gui, then read the state back. Also press it with nothing to act on: it must give a visible response. Anything you could not press goes in your closing message as untested.'

export const VISUAL_UNSEEN_REASON =
  'You built or changed how the place looks (scenery, models, labels, UI or a script that generates them) but never looked at it. Take ONE screen_capture framed on the work (camera_position + look_at_position; add a second angle if it spans a large area), or a playtest with screenshot_at_seconds, and read the image the way a player would: legibility of every label, overlap, scale of the items the player handles, floating or clipped parts, empty areas. Fix the worst problem and look once more. If you cannot look from here, say plainly that the look is unverified.'

export const unverifiedReason = (changes: number): string =>
  `You changed the place this turn (${changes} change${changes === 1 ? '' : 's'}) but the result still lacks matching verification evidence. Passive reads and screenshots cannot verify changed script behavior. Use ONE batched playtest with named assertions and PLAYTEST_DONE in each supplied script, or drive real controls in a manual Play session and then read back the resulting state or capture it. A failed or incomplete automated check needs a passing rerun. Geometry-only changes can use a geometry check or returned screenshot. Do not fix and re-run one bug at a time; read the whole result, fix everything it shows, then re-run once. If it cannot be checked from here, say plainly in your final message that it is unverified and what the user should test. Do not report it as fixed from reading code. If you already said it is unverified, or the user told you not to test, do not run anything: reply again with the same short message.`

/** Added to the end of every reason. */
export const RETRY_SUMMARY_SUFFIX =
  ' Whatever you write next is the message the user reads and it replaces your earlier one, so make it the complete closing message for the whole task (what exists, which stated counts and mechanics you met, what you did not test), not a note about this check.'
