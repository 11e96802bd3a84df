#include "process/arguments/help_table.h"

namespace cmdhelp {

const std::array<THELPENTRY, 85> Help_Table{{
    /*  0 */ {},
    /*  1 */ {"/A", "", "All tables are copied, not only those that the target lacks."},
    /*  2 */ {"/AN", "<Name>", "Name of the user for the automatic logon."},
    /*  3 */ {"/AP", "<Password>", "Password of the user for the automatic logon."},
    /*  4 */ {"/AS", "", "Starts the process without its sounds."},
    /*  5 */ {"/ASE", "", "Writes an error line for every value that cannot be stored."},
    /*  6 */ {"/ASG", "<skupina>", "Group of objects that the process looks after."},
    /*  7 */ {"/ASG", "<interval>", "Interval in seconds in which the process looks after its objects."},
    /*  8 */ {"/AUTOLOGON", "", "Logs on with the name of the user of the operating system."},
    /*  9 */ {"/B", "<BkpNr>", "Number of backups of the application that are kept, 0 to 3."},
    /* 10 */ {"/C", "<ApplName>", "Name of the application that the process is started with."},
    /* 11 */
    {"/CT", "",
     "Process will use the time of the computer, where is started. If the parameter is not entered (Default), the process will "
     "use the time of the computer with running Norda Server."},
    /* 12 */ {"/DBCA", "", "Enables the debug information on all commands sent to the databases."},
    /* 13 */ {"/DBCP", "", "Enables the debug information on the parameters of the database commands."},
    /* 14 */ {"/DBCY", "", "Enables the debug information on the status of the database cluster."},
    /* 15 */
    {"/DBCY", "",
     "Enables the debug information on the status of the Oracle cluster.The parameter can be used only when the database TNS "
     "points to cluster and contains FAILOVER section (recovering the connection after one of the instances of Oracle cluster "
     "fails). If the FAILOVER section is not included in the database TNS, no debug information will be generated on a failure "
     "or disconnecting a cluster instance.Warning: The parameter can be used just for quillon_ora.exe."},
    /* 16 */ {"/DBD", "<Nrday>", "Number of days for which the database keeps its records."},
    /* 17 */ {"/DBIV", "<flag>", "Checks of the databases that are left out, as letters A to P."},
    /* 18 */ {"/DBSH", "", "The database is shared by all servers of the redundancy group.\nOnly the hot server writes to it."},
    /* 19 */ {"/DI", "", "Enables the debug information on the internal state of the process."},
    /* 20 */ {"/DL", "", "Enables the debug information on loaded libraries."},
    /* 21 */ {"/DP", "", "(Debug Pipe) - The process will display the course of communication with Norda Server."},
    /* 22 */ {"/DPA", "", "Selects when the communication with Norda Server is displayed:"},
    /* 23 */ {"/DPR", "", "Messages are displayed when they are received."},
    /* 24 */ {"/DPP", "", "Messages are displayed when they are processed."},
    /* 25 */ {"/DPA", "", "Messages are displayed when they are received and when they are processed."},
    /* 26 */
    {"/DW", "",
     "Not minimizing the text window of the process after starting. If the parameter is not defined, the window will be "
     "minimized after starting."},
    /* 27 */ {"DSNsource", "", "Name of the data source that is read."},
    /* 28 */ {"DSNtarget", "", "Name of the data source that is written."},
    /* 29 */
    {"/E", "<+|-><dbg>",
     "Enables (+) / disables (-) displaying of debug information of given category <dbg> on start of the process. Debug "
     "information are designed for internal development purposes.To enable / disable displaying of debug information and to "
     "view it you may also use the process Velmora.\nWarning: Displaying debug information may cause system overload."},
    /* 30 */
    {"/F", "<period>",
     "<period> is the sending period of WatchDog messages between CLIENT process and the process Norda Server. It is set in "
     "seconds, where zero means not sending the message. Default value is /F60."},
    /* 31 */ {"/FI", "<timeout>", "Timeout in seconds after which an idle connection is closed."},
    /* 32 */ {"/FM", "", "Starts the process in full screen mode."},
    /* 33 */ {"/FS", "<tim>", "Period in seconds after which the screen saver starts; default value is 60."},
    /* 34 */ {"/G", "<Server2>", "Name of the second server that the process connects."},
    /* 35 */ {"/GTWL", "<portNr>, ", "Number of the TCP port on which the gateway is listening."},
    /* 36 */ {"/GTWC", "<IPadr:portNr>, ", "Address and TCP port of the gateway to which the process connects."},
    /* 37 */ {"/H", "", "Starts the process without its window."},
    /* 38 */ {"/I", "", "Installs the process."},
    /* 39 */
    {"/HW", "",
     "Parameter allows the process to logon to Vigilo application that checks the functionality of client processes.Parameter "
     "may be used only if the WatchDog message sending period (the parameter /F) is different from 0 (zero). "},
    /* 40 */
    {"/KA", "<ArchivSize>", "Size of the archive in which the process keeps values while Norda Server is not available."},
    /* 41 */ {"/KC", "<ApplName>", "Name of the application whose communication the process serves."},
    /* 42 */ {"/KD", "<seconds>", "Period in seconds after which a station that does not answer is reported."},
    /* 43 */ {"/KDI", "", "Enables the debug information on the communication with the given station."},
    /* 44 */ {"/KI", "", "The values are read from all stations after the start."},
    /* 45 */
    {"/KM", "<ArchivMode>",
     "Definition of the archive mode:\n1 - the values are kept in the memory\n2 - the values are kept in a file\n3 - the "
     "values are kept in the memory and in a file"},
    /* 46 */ {"/KO", "", "The process sends the values in the order in which they arose."},
    /* 47 */ {"/KS", "<period>", "Period in seconds in which the time of the stations is synchronized."},
    /* 48 */
    {"/KX", "",
     "Parameter allows to operate in the offline mode. If connection with the process Norda Server is broken ( Norda Server "
     "stop or crash, connection failure), the process is still running and attempting to connect to Norda Server. For "
     "functionality, it is necessary to set the parameter /F other than 0 (zero)."},
    /* 49 */
    {"/L", "<LNG>",
     "Definition of process language mutation. Parameter <LNG> can be:\nSK - for Slovak version\nCZ - for Czech "
     "version\nEN(GB) - for English version\nRU - for Russian version\nKZ - for Kazakhstan version\nSR - for Serbian "
     "version\nIf the parameter is not entered, then language version of the process is set by the regional settings of "
     "operating system."},
    /* 50 */ {"/LISTEN", "<portNr>", "Number of the TCP port on which the process is listening."},
    /* 51 */ {"/M", "", "Starts the process with a minimized window."},
    /* 52 */ {"/MI", "", "Enables several instances of the process on one computer."},
    /* 53 */ {"/N", "", "The process does not listen to clients on the network."},
    /* 54 */
    {"/NP", "",
     "Enables the communication between the client process and the process Norda Server through the protocol NamedPipes (if is "
     "not defined, the communication is performed through TCP/IP). "},
    /* 55 */ {"/NS", "", "The process does not use the protocol NamedPipes."},
    /* 56 */
    {"/P:", "<PortNr>",
     "PortNr is the number of a TCP port, through which the TCP/IP communication between the process Norda Server and Norda "
     "client processes is being performed. If the parameter is not entered, the process Norda Server is listening to clients "
     "on the port 3119."},
    /* 57 */ {"/Q", "", "The process does not ask any questions."},
    /* 58 */ {"/QM", "", "The process is ended together with Norda Server."},
    /* 59 */ {"/RD", "<meno_RDS>", "Name of the redundancy group of servers to which the process connects."},
    /* 60 */
    {"/RF", "<meno_RDS>", "Name of the redundancy group of servers to which the process connects by the list of its servers."},
    /* 61 */ {"/RO", "", "The process opens the application for reading only."},
    /* 62 */ {"/RO", "", "The process opens the databases for reading only."},
    /* 63 */ {"/RS", "", "Restores the archive after the start."},
    /* 64 */ {"/RX", "", "The process starts without the redundancy."},
    /* 65 */ {"/RX", "", "The tables are not checked after the start."},
    /* 66 */ {"/RXN", "", "The tables are neither checked nor created after the start."},
    /* 67 */
    {"/S", "<Server>",
     "Server is a name of the server (computer) with the running process Norda Server. It is necessary to enter the parameter "
     "during starting of arbitrary client process if is started on other computer than the computer with running Norda "
     "Server."},
    /* 68 */
    {"/T", "<Time>", "Time is the waiting period (in seconds) of the client process for the initialization of Norda Server."},
    /* 69 */
    {"/TP", "",
     "Enables the communication between the client process and the process Norda Server through the protocol TCP/IP (it is the "
     "default parameter for network client). Using this protocol allows the connection of the client process without storing "
     "the name and password of current user in the computer with the running process Norda Server."},
    /* 70 */
    {"/TPP", "",
     "Enables the communication between the client process Norda Server through the protocol TCP/IP with on-the-fly "
     "compression of messages. "},
    /* 71 */ {"/TRACE", "", "Writes the communication to a file."},
    /* 72 */ {"Username", "", "Name of the user of the database."},
    /* 73 */ {"[DstUser]", "", "Name of the user of the target database, if it differs."},
    /* 74 */
    {"/W", "<Wrkst>",
     "<Wrkst> is the name creating the first part of the name of a Process type object. If the parameter is not entered, there "
     "will be used the workstation name (computer name)."},
    /* 75 */
    {"/X", "<num>",
     "Definition of a process behaviour:!\n0 - optional parameter (default) - the process is to be running as console\n1 - the "
     "process is to be running as Windows NT service without any interaction with user (desktop)\n2 - the process is running "
     "as Windows NT service with an interaction with user (desktop)\n3 - the process is to be running as Windows NT service "
     "under the user: .\\NordaAdmin.\n The parameter is intended just for the processes of Norda system without desktop for "
     "interaction with user - Norda Server, KIND_09, KIND_10, KIND_07, KIND_08, KIND_06, KIND_16, KIND_15."},
    /* 76 */
    {"/X4", "<user>",
     "Defines the process behaviour. The process is to be running as Windows NT service under defined \"user\". The user must "
     "be defined both in the application (Norda system configuration) and in the operating system, on which the process is to "
     "be running. Name and password of the user must be equal in both the definitions.The parameter is intended just for the "
     "processes of Norda system without desktop for interaction with user - Norda Server, KIND_09, KIND_10, KIND_07, KIND_08, "
     "KIND_06, KIND_16, KIND_15."},
    /* 77 */ {"", "", "No command prompt parameters."},
    /* 78 */ {"/NO_OBJLIFE", "", "The history of the objects is not copied."},
    /* 79 */ {"/ONLY_OBJLIFE", "", "Only the history of the objects is copied."},
    /* 80 */ {"/APPLPWD=", "applName", "The password of the application with the name applName."},
    /* 81 */ {"--CONNECTOR_LISTEN_PORT=<port>", "", "Number of the TCP port on which the process is listening to connectors."},
    /* 82 */ {"--DCC=<hostname:port>", "", "Name or address and TCP port of the connector to which the process connects."},
    /* 83 */ {"--CONNECTOR_TLS_CERT=<path.crt>", "", "File with the certificate for the communication with connectors."},
    /* 84 */ {"--CONNECTOR_TLS_PK=<path.pem>", "", "File with the private key of the certificate."},
}};

namespace {

const Entry_List Common_List{29, 56};
const Entry_List Client_List{11, 30, 39, 48, 49, 54, 56, 67, 68, 69, 70, 74, 75, 76};
const Entry_List Text_Window_List{21, 26};

} // namespace

std::vector<Entry_List> lists_of(prockind::TPROCESSKIND kind) {
    switch (static_cast<int>(kind)) {
    case 1: return {Common_List, {9, 10, 21, 37, 53, 56, 61, 64, 75, 76}};
    case 2: return {Common_List, {2, 3, 4, 19, 20, 22, 23, 24, 25, 33, 51, 59, 60}, Client_List};
    case 3: return {{2, 3, 4, 19, 20, 22, 23, 24, 25, 33}, Client_List};
    case 4:
    case 30:
    case 34: return {Common_List, Client_List};
    case 5: return {Common_List, {2, 3, 33}, Client_List};
    case 7: return {Common_List, {12, 13, 14, 16, 17, 18, 19, 55, 62, 63, 65, 66}, Client_List, Text_Window_List};
    case 8: return {Common_List, {31}, Client_List, Text_Window_List};
    case 10: return {Common_List, {40, 41, 42, 43, 44, 45, 46, 47}, Client_List, Text_Window_List};
    case 11: return {Common_List, {34, 35, 36}, Client_List, Text_Window_List};
    case 13: return {Common_List, {8, 71}, Client_List, Text_Window_List};
    case 14: return {Common_List, {9, 10}};
    case 15: return {Client_List, Text_Window_List};
    case 16: return {Common_List, {58}, Client_List, Text_Window_List};
    case 24: return {Common_List, {15}, Client_List, Text_Window_List};
    case 28: return {Common_List, {52}, Client_List};
    case 35: return {Common_List, {5, 6, 7}, Client_List, Text_Window_List};
    case 38: return {Common_List, {59, 60, 50}, Client_List, Text_Window_List};
    case 42: return {{38, 57}};
    case 44: return {{27, 28, 72, 73, 1, 78, 79, 80}};
    case 45: return {{75, 76, 68, 30, 74}};
    case 52: return {Common_List, Client_List, Text_Window_List, {81, 82, 83, 84}};
    case 6:
    case 9:
    case 12:
    case 17:
    case 18:
    case 19:
    case 20:
    case 21:
    case 22:
    case 23:
    case 25:
    case 26:
    case 27:
    case 29:
    case 31:
    case 32:
    case 33:
    case 36:
    case 37:
    case 39:
    case 40:
    case 41: return {Common_List, Client_List, Text_Window_List};
    default: return {{77}};
    }
}

} // namespace cmdhelp
