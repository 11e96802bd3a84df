// The catalogue of the protocols and line types with which the system communicates with field devices. It also says which
// protocols each line type supports.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "base/enumeration.h"

namespace global::lnktypes {

ENUMERATION(TTRACEMODE, std::uint8_t, NOTRACE, MONITOR, MONITOR_AND_FILE, FILE)
ENUMERATION(THWHANDSHAKE, std::uint8_t, HS_HW_DTR_DSR, HS_HW_RTS_CTS)
ENUMERATION(THANDSHAKE, std::uint8_t, HS_NONE, HS_HW, HS_SW, HS_CUSTOM)
ENUMERATION(TPARITY, std::uint8_t, NOPARITY, EVENPARITY, ODDPARITY)
ENUMERATION(TSERVERLOCATION, std::uint8_t, INPROC, LOCAL, REMOTE)

// Where the protocol is implemented: in the field-communication process, in a library of the system, or in a library of another
// manufacturer.
ENUMERATION(TPROTOCOLKIND, std::uint8_t, INTERNALLNK, EXTERNALDLL_KRV, EXTERNALDLL_OEM)

ENUMERATION(TLINETYPE, std::uint8_t, LT_NONE, LT_ASYNC, LT_ASYNC_LINERED, LT_SERIALOVERUDP_LINERED, LT_EXT_LNK, LT_LONWORKS,
            LT_FILE_IO, LT_API, LT_BIO, LT_UDP, LT_DDE, LT_PROFIBUS, LT_OPC, LT_HCBUS, LT_DH485, LT_ATMODEM, LT_TCP,
            LT_SERIALOVERUDP_DEVRED, LT_TCP_RED, LT_HTTP_CLI, LT_ASYNC_SYSLINERED, LT_SERIALOVERUDP_SYSLINERED,
            LT_MOXA_IPSERIAL_LIB, LT_OPCUA)

ENUMERATION(TPROTOCOL, std::uint8_t, NONE_PROT, UNIP_PROT, TOCCATA_PROT, L_G_PRV1_PROT, SAE_RTU_PROT, UNIP_INPONLY_PROT,
            KOS_PROT, MODBUS_CVMK_PROT, UNIP_TS_PROT, UNIP_INPONLY_TS_PROT, INMAT66_PROT, KMZPROTFULL_PROT, GDEP_PROT,
            EXT_LNK_PROT, DIRAS_PROT, ESC8816_PROT, LONTALK_PROT, ESC8800_PROT, KMZPROTLITE_PROT, SCI_PROT, DONOTUSETHIS1_PROT,
            ANSIX328_PROT, XENTRA_PROT, IEC870SERBAL_PROT, PM_EL_PROT, SPABUS_PROT, DIRAS_B_PROT, MODBUS_TSX_PROT, ELGAS2_PROT,
            I_SQL_PROT, LFC2_PROT, PCNM_PROT, OPCHDA_PROT, RNI_PROT, INMAT64_PROT, NMEA0183_PROT, SIMATICS7ISOONTCP_PROT,
            OPCXMLDA_PROT, ADAM_PROT, DDE_CLIENT_PROT, ABDH485_PROT, L_G_PROFIBUS_PROT, MODBUS_VALMET_PROT, RFE_PROT,
            SPOOL_PROT, OPCDA_PROT, IB_PROT, OEM_PROT1, OEM_PROT2, OEM_PROT3, OEM_PROT4, OEM_PROT5, OEM_PROT6, OEM_PROT7,
            OEM_PROT8, HLDS4ATTY_PROT, HONEYWELL_CBUS_PROT, KMBUS_PROT, ABDF1_PROT, ONESOFTDEV_PROT, UNIP_SCAN_PROT,
            GENERICUSER_PROT, ADVANTECHDAC_PROT, ADAM5000DN_PROT, CALMEXII_PROT, ALYA_LUBRIK_PROT, REMIAE3_PROT, IDXAPI_PROT,
            S3964_PROT, S3964RK512_PROT, ABBELEKTRO_PROT, AMIT_DBNET_PROT, MODBUS_QUAD2000_PROT, AMIT_ARION_PROT,
            PCMBA_SCAN_PROT, ALFALAVAL_COMBIMASS_PROT, TOCCATAVIAUNIP2_PROT, PLANTSCAPEODBC_PROT, MICROTEL700_PROT,
            TRANSGASOMV_PROT, IEC870TCP_PROT, PCMBA_PROT, OEM_PROT9, OEM_PROT10, OEM_PROT11, OEM_PROT12, OEM_PROT13, OEM_PROT14,
            OEM_PROT15, OEM_PROT16, ALYA_MMP_PROT, CONTALCR_PROT, TG809_PROT, IEC870TCPSRV_PROT, IEC870SER_PROT,
            CSV_IMPORT_PROT, IEC870SERSRV_PROT, HOPF7515_PROT, IEC62056FILEIO_PROT, MODBUSIDACLI_PROT, EDW_LPEX2_PROT,
            IEC870TCPSO_PROT, BACNET_PROT, MODBUSIDASRV_PROT, ASCIICLISRV_PROT, SNMP_PROT, ELGASDANIEL_PROT, SHMU_DATA_PROT,
            IEC62056SER_PROT, TELTONIKA_CODEC14_PROT, DAP128TC_PROT, MODBUS_SCT_PROT, DLMS_PROT, RFID_ASCII_PROT,
            ABCSPPCCC_PROT, REMIAKME_PROT, JCIN2_PROT, ICCP_PROT, SMS_GATEWAY_PROT, OPC_UA_PROT, IND690_PROT, MT_PRINTER_PROT,
            MESIT_PROT, SAPHIRE_PROT, MDIS_PROT, MANSMB2, ALYAGINA_PROT, ALYAVT200_PROT, LORA_PROT, MQTT_PROT, UNUSED6, UNUSED7,
            IEC61850_PROT, VQFREM_PROT, RES1_PROT, RES2_PROT, RES3_PROT, RES4_PROT, RES5_PROT, RES6_PROT, ETHERNETIP_PROT,
            GPIO_PROT, RES11_PROT, RES12_PROT, RES13_PROT, RES14_PROT, RES15_PROT, RES16_PROT, RES17_PROT, RES18_PROT)

inline constexpr std::size_t protocol_count = 150;

// Short names of protocols that other units use.
inline constexpr std::string_view Name_BACNET = "BACNET";
inline constexpr std::string_view Name_CONTALCR = "CONTAL_CR";
inline constexpr std::string_view Name_DAP128TC = "DAP128TC";
inline constexpr std::string_view Name_EDW_LPEX2 = "EDWLPEX2";
inline constexpr std::string_view Name_ESC8816 = "ESC8816";
inline constexpr std::string_view Name_ETHERNETIP = "EthIP";
inline constexpr std::string_view Name_GENERICUSER = "GEN_USR";
inline constexpr std::string_view Name_GPIO = "GPIO";
inline constexpr std::string_view Name_HOPF7515 = "HOPF7515";
inline constexpr std::string_view Name_IEC62056FILEIO = "EN62056FIO";
inline constexpr std::string_view Name_IEC62056SER = "EN62056SER";
inline constexpr std::string_view Name_IEC870TCP = "IEC870-5-104";
inline constexpr std::string_view Name_IEC870TCPSO = "IEC870-5-104SA";
inline constexpr std::string_view Name_IEC870TCPSRV = "IEC870-TCPSRV";
inline constexpr std::string_view Name_KMBUS = "MBUS";
inline constexpr std::string_view Name_KMZPROTFULL = "KMZPROTFULL";
inline constexpr std::string_view Name_LORA = "LoRa";
inline constexpr std::string_view Name_MICROTEL700 = "MIC700";
inline constexpr std::string_view Name_MODBUSIDACLI = "MDB_IDAC";
inline constexpr std::string_view Name_MODBUSIDASRV = "MDB_IDAS";
inline constexpr std::string_view Name_MQTT = "MQTT";
inline constexpr std::string_view Name_OPCDA = "OPC";
inline constexpr std::string_view Name_OPC_UA = "OPCUA";
inline constexpr std::string_view Name_SMS_GATEWAY = "SMSGAT";
inline constexpr std::string_view Name_TELTONIKA_CODEC14 = "TELTCODEC14";
inline constexpr std::string_view Name_TRANSGASOMV = "OMV24";
inline constexpr std::string_view Name_VQFREM = "VQfrem400";

struct TPROTOCOLINFO {
    bool Usable = false;
    TPROTOCOLKIND ProtocolKind = TPROTOCOLKIND::INTERNALLNK;
    std::string_view ShortName{};   // at most 20 bytes
    std::string_view Library{};     // at most 20 bytes
    std::string_view Description{}; // at most 80 bytes
};

// The index of the table and of the set is the code of the protocol.
extern const std::array<TPROTOCOLINFO, protocol_count> Protocol_Table;
using TPROTOCOLSET = std::array<bool, protocol_count>;

// These return the selected protocols, in the order of the list. A code outside its enumeration throws a range error.
std::vector<TPROTOCOL> Filter_Protocols(std::span<const TPROTOCOL> protocols, const TPROTOCOLSET& selection);
std::vector<TPROTOCOL> Protocols_Of_Line(TLINETYPE line, const TPROTOCOLSET& selection);

std::int32_t Count_Selected(const TPROTOCOLSET& selection);

} // namespace global::lnktypes
